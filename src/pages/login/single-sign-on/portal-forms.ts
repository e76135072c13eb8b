import "./insurer-sign-in.ts";
import "./portal-form.hbs";
import "./qv_portal_orvessa_login-form.hbs";
import "./qv_portal_orvessa_test_login-form.hbs";
