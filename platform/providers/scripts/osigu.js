// Simulates the prescription widget, which is rendered into an element of the page.
window.EPrescriptionWidget = {
  createWidget({ containerId, clientId, clientSecret, doctor, patient }) {
    const text = document.createElement("p");
    const isKnown = clientId && clientSecret && doctor.medicalLicenseNumber;
    text.textContent = isKnown
      ? `Prescription for ${patient.givenNames} ${patient.surnames} (${patient.sex})`
      : "This clinic has no access to the service.";
    document.getElementById(containerId).append(text);
  },
};
