/** Registers the dialog templates that several pages use. */
import "./big-icon-info.hbs";
import "./checkin_dialog.hbs";
import "./dialog-big-icon-info.hbs";
import "./dialog-frame.hbs";
import "./dialog_privacy.hbs";
import "./dialog_survey.hbs";
import "./dialog_with_input_loader.hbs";
import "./dialog_with_loader.hbs";
import "./dialog_with_share_action.hbs";
import "./genric_yes_no_dialog.hbs";
import "./loader.hbs";
import "./oblivion_dialog.hbs";
import "./oblivion_dialog_dossier.hbs";
import "./retry_dialog.hbs";
import "./state-block.hbs";
import "./yes-no-buttons.hbs";
