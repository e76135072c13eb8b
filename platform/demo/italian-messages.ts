/**
 * Italian translations by the English text: messages after a user's action, and some titles from the demo data.
 * `italian.ts` contains the other translations.
 */
export const messageTranslations: Record<string, string> = {
  "The booking service is not available at the moment.": "Il servizio di prenotazione non è disponibile al momento.",
  "The service is under maintenance.": "Il servizio è in manutenzione.",
  "Only the clinic can do this.": "Lo può fare solo la clinica.",

  // Sign-in and account
  "We have just sent you a code. Please wait a moment before asking for another one.":
    "Le abbiamo appena mandato un codice. Aspetti un momento prima di chiederne un altro.",
  "This person is already registered as somebody's relative. Please call the front desk.":
    "Questa persona è già registrata come familiare di qualcuno. Chiami l'accettazione.",
  "You already have an account with us. Do you want to recover your password?":
    "Ha già un account da noi. Vuole recuperare la password?",
  "This contact belongs to another patient. Sign in as that person to add your family member.":
    "Questo contatto è di un altro paziente. Acceda come quella persona per aggiungere il suo familiare.",
  "Two people use these contact details. Please sign in with your tax code.":
    "Due persone usano questo contatto. Acceda con il suo codice fiscale.",
  "We have blocked this account after several wrong passwords. Please call the front desk.":
    "Abbiamo bloccato questo account dopo diverse password sbagliate. Chiami l'accettazione.",
  "Somebody else already uses this telephone number, email address or document.":
    "Qualcun altro usa già questo numero di telefono, indirizzo email o documento.",
  "This password is too easy to guess.": "Questa password è troppo facile da indovinare.",
  "We have sent you a new password by text message.": "Le abbiamo mandato una nuova password per SMS.",
  "We have sent you another password by text message.": "Le abbiamo mandato un'altra password per SMS.",
  "This is not your session.": "Questa non è la sua sessione.",
  "Please accept the privacy policy to register.": "Per registrarsi accetti l'informativa sulla privacy.",
  "Please ask for a new code.": "Chieda un nuovo codice.",
  "Please enter the code that we send you.": "Scriva il codice che le mandiamo.",
  "Please check the email address.": "Controlli l'indirizzo email.",
  "Please check the date.": "Controlli la data.",
  "Please choose what we should remove.": "Scelga che cosa dobbiamo rimuovere.",
  "Please tell us one more thing about you.": "Ci dica ancora una cosa su di lei.",
  "Please sign in to change your contact, or call the front desk.":
    "Per cambiare il suo contatto acceda, oppure chiami l'accettazione.",
  "Several people match. Please call the front desk.": "Più persone hanno questi dati. Chiami l'accettazione.",
  "The code that we sent you is still good.": "Il codice che le abbiamo mandato è ancora valido.",
  "This account is blocked.": "Questo account è bloccato.",
  "This link can no longer be used. Please sign in, or ask for a new password.":
    "Questo link non è più valido. Acceda, oppure chieda una nuova password.",
  "This person already has an account.": "Questa persona ha già un account.",
  "This sign-on has expired. Please start again.": "L'accesso è scaduto. Ricominci.",
  "Too many wrong attempts. Please try again in an hour.": "Troppi tentativi sbagliati. Riprovi tra un'ora.",
  "We cannot send to this address.": "Non possiamo scrivere a questo indirizzo.",
  "We could not find this person.": "Non abbiamo trovato questa persona.",
  "We found nobody with these data.": "Non abbiamo trovato nessuno con questi dati.",
  "We have sent several codes.": "Abbiamo già mandato diversi codici.",
  "We have sent you several codes already.": "Le abbiamo già mandato diversi codici.",
  "Your password has expired. Please choose a new one.": "La sua password è scaduta. Ne scelga una nuova.",
  "Your present password is not right.": "La password attuale non è corretta.",
  "You cannot add more family members.": "Non può aggiungere altri familiari.",
  "Please cancel this person's appointments first.": "Prima annulli gli appuntamenti di questa persona.",
  "This person has been removed.": "Questa persona è stata rimossa.",
  "We have added this person to your family.": "Abbiamo aggiunto questa persona alla sua famiglia.",

  // Booking and appointments
  "Please check this contact.": "Controlli questo contatto.",
  "Please copy this from your prescription.": "Copi questo dato dalla ricetta.",
  "This card has expired or lacks its photos.": "Questa tessera è scaduta o mancano le foto.",
  "This insurance cannot be used for this appointment.": "Questa assicurazione non è valida per questo appuntamento.",
  "We could not find this service.": "Non abbiamo trovato questa prestazione.",
  "We do not know this caller.": "Non conosciamo chi chiama.",
  "Please ask the clinic to cancel this appointment.": "Chieda alla clinica di annullare questo appuntamento.",
  "This service cannot be booked together with the others at the moment.":
    "In questo momento questa prestazione non si può prenotare insieme alle altre.",
  "Your appointment has been moved.": "Il suo appuntamento è stato spostato.",
  "The appointment is up to date.": "L'appuntamento è aggiornato.",
  "Wallet passes are not available at this clinic.": "In questa clinica non ci sono pass per il wallet.",
  "There is no such check-in code.": "Questo codice per il check-in non esiste.",
  "No prescription has this number. Please check what you have typed.":
    "Nessuna ricetta ha questo numero. Controlli quello che ha scritto.",
  "This is not the code of an electronic prescription.": "Questo non è il codice di una ricetta elettronica.",
  "This prescription is for a person with another ID number.":
    "Questa ricetta è di una persona con un altro numero di documento.",
  "Please ask the clinic for this appointment.": "Chieda questo appuntamento alla clinica.",
  "Please ask the clinic to move this appointment.": "Chieda alla clinica di spostare questo appuntamento.",
  "Please choose a day to come.": "Scelga un giorno futuro.",
  "This is no set of services.": "Questo non è un insieme di prestazioni.",
  "Doctors cannot be grouped by this field.": "I medici non si possono raggruppare così.",
  "Please choose a service.": "Scelga una prestazione.",
  "Please choose up to five services.": "Scelga al massimo cinque prestazioni.",
  "Please choose whom the appointment is for.": "Scelga per chi è l'appuntamento.",
  "Please choose whom the request is for.": "Scelga per chi è la richiesta.",
  "Please add both photos of the card.": "Aggiunga le due foto della tessera.",
  "Please check insurance and card number.": "Controlli l'assicurazione e il numero della tessera.",
  "Please store a payment card in your profile first.": "Prima salvi una carta di pagamento nel suo profilo.",
  "This card is stored already.": "Questa tessera è già salvata.",
  "This file could not be read.": "Non è stato possibile leggere questo file.",
  "This file is too large. It can have 10 MB.": "Questo file è troppo grande. Può avere 10 MB.",
  "This photo could not be read.": "Non è stato possibile leggere questa foto.",
  "This appointment cannot be confirmed yet.": "Questo appuntamento non si può ancora confermare.",
  "This appointment is another patient's.": "Questo appuntamento è di un altro paziente.",
  "There is no such appointment to replace.": "L'appuntamento da sostituire non c'è più.",
  "There is no day on which we can offer you all of these together.":
    "Non c'è un giorno in cui possiamo offrirle tutto insieme.",
  "You can book up to five appointments at once.": "Può prenotare fino a cinque appuntamenti insieme.",
  "Your coupon can no longer be used. Please remove it.": "Il suo buono non è più valido. Lo tolga.",

  // Payments, and requests to the clinic
  "This has already been paid.": "È già stato pagato.",
  "Copy of your X-ray pictures": "Copia delle sue radiografie",
  "Medical certificate": "Certificato medico",
  "Missed appointment": "Appuntamento mancato",
  "Insurance report": "Relazione per l'assicurazione",
  "Parking card": "Tessera del parcheggio",
  "Health certificate for school": "Certificato medico per la scuola",
  "Please enter your card again.": "Inserisca di nuovo la carta.",
  "Thank you, we have received your payment.": "Grazie, il suo pagamento è arrivato.",
  "The time to pay for this appointment is over.": "Il tempo per pagare questo appuntamento è scaduto.",
  "The time to pay this is over. Please call the clinic.": "Il tempo per pagare è scaduto. Chiami la clinica.",
  "This appointment was cancelled. Nothing has been charged.":
    "Questo appuntamento è stato annullato. Non è stato addebitato nulla.",
  "This card could not be read. Please enter it again.":
    "Non è stato possibile leggere questa carta. La inserisca di nuovo.",
  "This card is no longer stored.": "Questa carta non è più salvata.",
  "This payment is no longer open.": "Questo pagamento non è più aperto.",
  "This request has expired.": "Questa richiesta è scaduta.",
  "We could not find this card.": "Non abbiamo trovato questa carta.",
  "We could not find this request.": "Non abbiamo trovato questa richiesta.",
  "We could not find what you want to pay.": "Non abbiamo trovato quello che vuole pagare.",
  "Your bank could not confirm that this is you. Nothing has been charged.":
    "La banca non ha potuto confermare la sua identità. Non è stato addebitato nulla.",
  "Your bank has refused this card. It has not been stored.":
    "La banca ha rifiutato questa carta. Non è stata salvata.",
  "Your bank has refused this card. Nothing has been charged.":
    "La banca ha rifiutato questa carta. Non è stato addebitato nulla.",
  "Your bank has to confirm this card first.": "Prima la banca deve confermare questa carta.",
  "Your card is stored.": "La sua carta è salvata.",

  // Results and the health record
  Lungs: "Polmoni",
  "Radiology, Lungs": "Radiologia, Polmoni",
  "Dermatology, Video consultation": "Dermatologia, Visita in video",
  "The clinic sent no file.": "La clinica non ha mandato nessun file.",
  "Doctor's working notes": "Appunti del medico",
  "Please fill in every field.": "Compili tutti i campi.",
  "The clinic does not know this about you yet. Please call us.":
    "La clinica non ha ancora questo suo dato. Ci chiami.",
  "This does not match what we know about you.": "Non corrisponde ai dati che abbiamo.",
  "This does not match what we know. Please check both fields.":
    "Non corrisponde ai dati che abbiamo. Controlli i due campi.",
  "The passcode needs 4 or 6 digits.": "Il codice di accesso deve avere 4 o 6 cifre.",
  "The passcode was wrong too often. Please ask for a new link.": "Troppi codici sbagliati. Chieda un nuovo link.",
  "This passcode is not right.": "Il codice di accesso non è corretto.",
  "This link has expired. Please ask the person who sent it for a new one.":
    "Questo link è scaduto. Ne chieda uno nuovo a chi glielo ha mandato.",
  "This document cannot be asked for.": "Questo documento non si può richiedere.",
  "This document cannot be shared.": "Questo documento non si può condividere.",
  "This document is no longer there.": "Questo documento non c'è più.",
  "We could not find this document.": "Non abbiamo trovato questo documento.",
  "We could not find this document. Please ask for a new link.":
    "Non abbiamo trovato questo documento. Chieda un nuovo link.",
  "We could not make this link for you.": "Non siamo riusciti a creare questo link.",
  "You cannot open this health record.": "Non può aprire questo dossier sanitario.",
  "Your health record is open for 30 minutes.": "Il suo dossier sanitario è aperto per 30 minuti.",
  "Your link is ready.": "Il suo link è pronto.",
  "We found no result for this code and ID number. Please check both.":
    "Non abbiamo trovato referti con questo codice e numero di documento. Controlli entrambi.",
  "This result can no longer be fetched online. Please ask the clinic for a copy.":
    "Questo referto non si può più scaricare online. Chieda una copia alla clinica.",
  "Your result is not ready yet. Please try again tomorrow.": "Il suo referto non è ancora pronto. Riprovi domani.",
  "We have sent a password to the mobile number that ends in 01.":
    "Abbiamo mandato una password al cellulare che finisce con 01.",
  "This password is not right. Please type the one from our latest message.":
    "La password non è corretta. Scriva quella del nostro ultimo messaggio.",
  "Your results are ready to open.": "Ora può aprire i suoi referti.",
  "The email is on its way.": "L'email è in arrivo.",

  // Messages between patients and the clinic
  "Thank you for your message. That is nothing to worry about; go on as we agreed.":
    "Grazie del messaggio. Non c'è da preoccuparsi: continui come d'accordo.",
  "There is no such message.": "Questo messaggio non c'è.",
  "There is no such event.": "Questo evento non esiste.",
  "Please tell us your name and a message.": "Ci scriva il suo nome e un messaggio.",
  "Please write a message.": "Scriva un messaggio.",
  "Please write what it is about.": "Scriva di che cosa si tratta.",
  "This conversation is closed.": "Questa conversazione è chiusa.",
  "We could not find this conversation.": "Non abbiamo trovato questa conversazione.",
  "You can write to a doctor after an appointment.": "Può scrivere a un medico dopo un appuntamento.",

  // Messages for staff
  "We could not find this calendar.": "Non abbiamo trovato questa agenda.",
  "You may not see doctors' calendars.": "Non può vedere le agende dei medici.",
  "You may not cancel appointments.": "Non può annullare appuntamenti.",
  "You may not call patients from here.": "Da qui non può chiamare i pazienti.",
  "This is no outcome of an appointment.": "Questo non è un esito di un appuntamento.",
  "This is another doctor's appointment.": "Questo appuntamento è di un altro medico.",
  "This service needs to know the appointment.": "Questo servizio deve conoscere l'appuntamento.",
  "This prescription was never stored.": "Questa ricetta non è mai stata salvata.",
  "This note is no longer there.": "Questa nota non c'è più.",
  "This page is for the clinic's staff.": "Questa pagina è per il personale della clinica.",
  "Check the doctor's equipment before confirming.": "Controlli l'attrezzatura del medico prima di confermare.",
};
