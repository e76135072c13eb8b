/*
 * Turns the English texts of a response into Italian while the shape of the data stays the same. A
 * recursive walk goes through strings, arrays and objects and hands every string it meets to one
 * lookup function. That function first splits off a machine-readable prefix, then looks for the
 * whole text in a table, then tries patterns for texts with variable parts, and otherwise returns
 * the English text. The tables are module constants that the functions only read, so calls don't
 * depend on each other or on their order. Entries written here come after the spread of the
 * imported table, so they win if both have the same key.
 */
import { messageTranslations } from "./italian-messages.ts";

/** Italian translations by the English text. Texts without a translation, such as names of people, stay unchanged. */
const translations: Record<string, string> = {
  ...messageTranslations,
  "Tre Tigli Clinic": "Clinica Tre Tigli",
  "Back to Tre Tigli Clinic": "Torna alla Clinica Tre Tigli",
  "Tre Tigli Laboratory": "Tre Tigli Laboratorio",
  "Blood test room": "Sala prelievi",
  Physiotherapist: "Fisioterapista",

  // Groups of services
  "General medicine": "Medicina generale",
  "Internal medicine": "Medicina interna",
  Cardiology: "Cardiologia",
  Dermatology: "Dermatologia",
  Orthopaedics: "Ortopedia",
  Gynaecology: "Ginecologia",
  "Eye care": "Oculistica",
  Physiotherapy: "Fisioterapia",
  Laboratory: "Laboratorio",
  Prevention: "Prevenzione",
  Neurology: "Neurologia",
  Paediatrics: "Pediatria",
  Radiology: "Radiologia",

  // Services and their synonyms
  "General check-up": "Visita generale",
  "Health check": "Controllo della salute",
  "Follow-up visit": "Visita di controllo",
  "Telephone consultation": "Consulto telefonico",
  "Video consultation": "Visita in video",
  "Travel vaccination advice": "Consulenza vaccini per viaggi",
  "Staff medical check": "Visita medica del personale",
  "Flu vaccination": "Vaccino antinfluenzale",
  "Cardiology visit": "Visita cardiologica",
  "Heart specialist visit": "Visita dal cardiologo",
  Electrocardiogram: "Elettrocardiogramma",
  "Cardiology visit with electrocardiogram": "Visita cardiologica con elettrocardiogramma",
  "24-hour heart monitoring": "Holter cardiaco di 24 ore",
  "Exercise stress test": "Prova da sforzo",
  "Dermatology visit": "Visita dermatologica",
  "Skin specialist visit": "Visita dal dermatologo",
  "Mole check": "Controllo dei nei",
  "Mole mapping": "Mappatura dei nei",
  "Removal of a skin lesion": "Asportazione di una lesione cutanea",
  "Dermatology video consultation": "Visita dermatologica in video",
  "Laser treatment": "Trattamento laser",
  "Orthopaedic visit": "Visita ortopedica",
  "Knee injection": "Infiltrazione al ginocchio",
  "Sports medicine check": "Visita medico-sportiva",
  "Fitness certificate": "Certificato sportivo",
  "Plaster removal": "Rimozione del gesso",
  "Gynaecology visit": "Visita ginecologica",
  "Cervical screening": "Pap test",
  "Smear test": "Screening del collo dell'utero",
  "Pregnancy ultrasound": "Ecografia in gravidanza",
  "Prenatal scan": "Ecografia prenatale",
  "Menopause consultation": "Consulto per la menopausa",
  "Eye examination": "Visita oculistica",
  "Visual field test": "Esame del campo visivo",
  "Glaucoma check": "Controllo del glaucoma",
  "Contact lens fitting": "Prova delle lenti a contatto",
  "First physiotherapy session": "Prima seduta di fisioterapia",
  "Physiotherapy session": "Seduta di fisioterapia",
  "Back school, small group": "Ginnastica per la schiena, piccolo gruppo",
  "Home physiotherapy": "Fisioterapia a domicilio",
  "Blood test": "Esame del sangue",
  "Blood sample": "Prelievo del sangue",
  "Blood sugar profile": "Curva glicemica",
  "Allergy blood test": "Esame del sangue per allergie",
  "Urine test": "Esame delle urine",
  "Thyroid profile": "Esami della tiroide",
  "Nutrition advice": "Consulenza nutrizionale",
  "Sleep consultation": "Consulto sul sonno",
  "Hearing test": "Esame dell'udito",
  "Lung function test": "Spirometria",
  "Bone density scan": "Densitometria ossea",
  "Posture analysis": "Esame della postura",
  "Allergy skin test": "Test cutaneo per allergie",
  "Stop-smoking session": "Incontro per smettere di fumare",
  "Diabetes check": "Controllo del diabete",
  "Stress check": "Controllo dello stress",
  "Vaccination review": "Controllo delle vaccinazioni",
  "Memory check": "Controllo della memoria",
  "Balance check": "Controllo dell'equilibrio",
  "Foot check": "Controllo del piede",
  "Voice check": "Controllo della voce",
  "Heart check in one morning": "Controllo del cuore in una mattina",
  "Skin check with laboratory": "Controllo della pelle con laboratorio",

  // Notes about services and doctors, and labels of discounts and surcharges
  "<p>Bring the doctor's referral to your first session.</p>":
    "<p>Porti l'impegnativa del medico alla prima seduta.</p>",
  "<p>Come fasting: only water for 8 hours.</p>": "<p>Venga a digiuno: solo acqua nelle 8 ore prima.</p>",
  "<p>Bring your vaccination record.</p>": "<p>Porti il libretto delle vaccinazioni.</p>",
  "<p>Wear comfortable clothes and sports shoes. Eat lightly.</p>":
    "<p>Indossi abiti comodi e scarpe da ginnastica. Mangi leggero.</p>",
  "<p>Our nurse calls you first to prepare this small operation with you.</p>":
    "<p>La nostra infermiera la chiama prima, per preparare insieme questo piccolo intervento.</p>",
  "<p>Please tell us on our form which area you want to have treated.</p>":
    "<p>Ci indichi sul nostro modulo la zona da trattare.</p>",
  "Please arrange for somebody to drive you home after the injection.":
    "Dopo l'infiltrazione si faccia accompagnare a casa in auto.",
  "<p>One person may come with you.</p>": "<p>Può venire con un accompagnatore.</p>",
  "<p>You may see blurred for two hours: please don't drive.</p>":
    "<p>Per due ore potrebbe vedere sfocato: non guidi.</p>",
  "<p>We agree days and times with you by telephone.</p>": "<p>Concordiamo giorni e orari per telefono.</p>",
  "<p>Collect a bottle at the front desk the day before.</p>":
    "<p>Ritiri il contenitore in accettazione il giorno prima.</p>",
  "<p>Both examinations follow each other on the same day.</p>":
    "<p>I due esami si fanno uno dopo l'altro, lo stesso giorno.</p>",
  "<p>Please remove make-up and nail varnish before a skin check.</p>":
    "<p>Prima del controllo della pelle tolga trucco e smalto.</p>",
  "<p>Studied in Padova, with the clinic since it opened.</p>": "<p>Studi a Padova, in clinica dalla sua apertura.</p>",
  "Online booking": "Prenotazione online",
  Photographs: "Fotografie",
  "Second reading": "Seconda lettura",
  "Pay now and go straight to the waiting room.": "Paghi ora e vada direttamente in sala d'attesa.",

  // Locations
  "<p>Bus 11 and 13, stop “Tigli”. Parking in the courtyard.</p>":
    "<p>Autobus 11 e 13, fermata “Tigli”. Parcheggio in cortile.</p>",
  "<p>Five minutes on foot from the south car park. Step-free entrance on the left.</p>":
    "<p>A cinque minuti a piedi dal parcheggio sud. Ingresso senza gradini a sinistra.</p>",
  "<p>Opposite the railway station, second floor, lift.</p>":
    "<p>Di fronte alla stazione, secondo piano, con ascensore.</p>",
  "<p>Entrance from the garden. Blood tests from 7:30.</p>": "<p>Ingresso dal giardino. Prelievi dalle 7:30.</p>",
  '<p>Call us on <a href="tel:+390455550100">+39 045 555 0100</a>.</p><p>Our front desk answers Monday to Friday, 8:00 to 19:00, and Saturday until 13:00.</p>':
    '<p>Chiami il <a href="tel:+390455550100">+39 045 555 0100</a>.</p><p>L\'accettazione risponde da lunedì a venerdì, dalle 8:00 alle 19:00, e il sabato fino alle 13:00.</p>',

  // Insurances
  "I pay myself": "Pago io",
  "Regional health service": "Servizio sanitario regionale",
  "Aurora Assistance": "Aurora Assistenza",
  "<p>Previdenza Nord confirms each visit first. Send us a request and we will call you back.</p>":
    "<p>Previdenza Nord conferma prima ogni visita. Ci mandi una richiesta e la richiameremo.</p>",

  // Form fields, documents and reasons for cancelling
  "Is this your first visit to this doctor?": "È la sua prima visita da questo medico?",
  Choose: "Scelga",
  "Yes,No,I don't know": "Sì,No,Non lo so",
  "Travel vaccination kit": "Kit per vaccinazioni di viaggio",
  "Last year's report": "Referto dello scorso anno",
  "All values are as they should be.": "Tutti i valori sono nella norma.",
  "Your medicines and allergies": "I suoi farmaci e le sue allergie",
  "Heart programme": "Programma cuore",
  "Anything the doctor should know before the visit": "Che cosa deve sapere il medico prima della visita",
  "I will not eat or drink anything but water for 8 hours before the test.":
    "Nelle 8 ore prima dell'esame non mangerò e berrò solo acqua.",
  "Read why": "Leggi perché",
  "<p>Food changes sugar, fats and other values in your blood for several hours.</p>":
    "<p>Il cibo cambia per ore zuccheri, grassi e altri valori del sangue.</p>",
  "Your doctor's referral": "L'impegnativa del suo medico",
  "A photo is enough.": "Basta una foto.",
  "Three questions that save time during your visit.": "Tre domande che fanno risparmiare tempo durante la visita.",
  "Name of your family doctor": "Nome del suo medico di base",
  "We send your reports there only when you ask us to.": "Gli mandiamo i referti solo se ce lo chiede.",
  "Card number": "Numero della tessera",
  "Staff sign-on": "Accesso del personale",
  "I am ill": "Non sto bene",
  "I have no time on that day": "Quel giorno non posso",
  "I no longer need the visit": "La visita non mi serve più",
  "I found an earlier appointment": "Ho trovato un appuntamento prima",
  "Another reason": "Un altro motivo",

  // Appointments
  "24 hours": "24 ore",
  "Show this number at the front desk when you arrive.": "All'arrivo mostri questo numero in accettazione.",
  "Please take a seat. We call this number when the doctor is ready.":
    "Si accomodi. Chiamiamo questo numero quando il medico è pronto.",
  "You can check in from 90 minutes before your appointment.":
    "Può registrarsi a partire da 90 minuti prima dell'appuntamento.",
  "You are checked in. Please take a seat.": "È registrato l'arrivo. Si accomodi.",
  "Your appointment is booked.": "Il suo appuntamento è prenotato.",
  "Your appointments are booked.": "I suoi appuntamenti sono prenotati.",
  "We have received your booking and will confirm it shortly.":
    "Abbiamo ricevuto la sua prenotazione e la confermeremo a breve.",
  "Your appointment has been moved.": "Il suo appuntamento è stato spostato.",
  "The appointment has been moved.": "L'appuntamento è stato spostato.",
  "Your appointment is up to date.": "Il suo appuntamento è aggiornato.",
  "Your appointment is cancelled.": "Il suo appuntamento è annullato.",
  "The appointment is cancelled.": "L'appuntamento è annullato.",
  "The appointments are cancelled.": "Gli appuntamenti sono annullati.",
  "Your appointments are cancelled.": "I suoi appuntamenti sono annullati.",
  "The new time is yours. Your appointment at the old time has been cancelled.":
    "Il nuovo orario è suo. L'appuntamento all'orario precedente è stato annullato.",
  "Thank you, we look forward to seeing you.": "Grazie, la aspettiamo.",
  "This time is no longer available.": "Questo orario non è più libero.",
  "This time has just been taken. Please choose another one.":
    "Questo orario è appena stato preso. Ne scelga un altro.",
  "This appointment can no longer be cancelled.": "Questo appuntamento non si può più annullare.",
  "This appointment can no longer be moved.": "Questo appuntamento non si può più spostare.",
  "We could not find this appointment.": "Non abbiamo trovato questo appuntamento.",
  "The clinic has received your request.": "La clinica ha ricevuto la sua richiesta.",
  "The clinic has received your request and will call you.": "La clinica ha ricevuto la sua richiesta e la chiamerà.",
  "We will call you back.": "La richiameremo.",
  "Please choose at least one time.": "Scelga almeno un orario.",
  "We arrange this service with you by telephone. Please send us a request.":
    "Concordiamo questa prestazione per telefono. Ci mandi una richiesta.",
  "There is no free time for this choice.": "Non ci sono orari liberi per questa scelta.",
  "Very many people are asking for this at the moment. Please try again.":
    "In questo momento la richiesta è molto alta. Riprovi.",

  // Accounts and forms
  "User name or password are not right.": "Nome utente o password non corretti.",
  "Your session has ended. Please sign in again.": "La sessione è finita. Acceda di nuovo.",
  "Please sign in first.": "Prima acceda.",
  "This code is not right.": "Il codice non è corretto.",
  "Please fill in the marked fields.": "Compili i campi segnati.",
  "Please check the marked fields.": "Controlli i campi segnati.",
  "Please fill this in.": "Compili questo campo.",
  "Please answer this question.": "Risponda a questa domanda.",
  "Please choose one of the answers.": "Scelga una delle risposte.",
  "Please tick the box.": "Segni la casella.",
  "Please use digits only.": "Usi solo cifre.",
  "Please enter your card number.": "Scriva il numero della tessera.",
  "Your data have been saved.": "I suoi dati sono stati salvati.",
  "We have saved your data and sent a code to your new contact.":
    "Abbiamo salvato i suoi dati e mandato un codice al nuovo contatto.",
  "This link can no longer be used.": "Questo link non è più valido.",
  "This code cannot be used for this appointment.": "Questo codice non vale per questo appuntamento.",

  // Messages, news and reviews
  "About my blood pressure values": "Sui valori della mia pressione",
  "Skin check": "Controllo della pelle",
  "Fifteen minutes for your moles, before the summer": "Quindici minuti per i suoi nei, prima dell'estate",
  "Eat well, sleep well": "Mangiare bene, dormire bene",
  "Advice from our doctors": "I consigli dei nostri medici",
  "Please confirm your appointment with Dr. Elena Marchetti.": "Confermi il suo appuntamento con Dr. Elena Marchetti.",
  "We have received your payment. Thank you.": "Abbiamo ricevuto il suo pagamento. Grazie.",
  "Your visit is booked.": "La sua visita è prenotata.",
  "Took the time to explain everything.": "Si è preso il tempo di spiegare tutto.",
  "Kind and precise. I waited ten minutes.": "Gentile e precisa. Ho aspettato dieci minuti.",
  "I felt in good hands from the first minute.": "Mi sono sentito in buone mani dal primo minuto.",
  "Good visit, but the room was hard to find.": "Buona visita, ma era difficile trovare la stanza.",
  "Answered all my questions.": "Ha risposto a tutte le mie domande.",

  // Titles in health records
  "Blood count": "Emocromo",
  "Blood count result": "Risultato dell'emocromo",
  "Blood test report": "Referto dell'esame del sangue",
  "Chest X-ray": "Radiografia del torace",
  "Chest X-ray picture": "Immagine della radiografia del torace",
  "Chest X-ray report": "Referto della radiografia del torace",
  "Earlier X-ray report": "Referto della radiografia precedente",
  "Cholesterol test": "Esame del colesterolo",
  "Cholesterol test result": "Risultato del colesterolo",
  "Copy of your file": "Copia della sua cartella",
  "Heart recording of 24 hours": "Registrazione del cuore di 24 ore",
  "300 pages. The summary is in the visit report.": "300 pagine. Il riassunto è nel referto della visita.",
  "Knee examination": "Esame del ginocchio",
  "Knee report": "Referto del ginocchio",
  "Prescription for melatonin": "Ricetta per melatonina",
  "Second opinion": "Secondo parere",
  "Skin care advice": "Consigli per la pelle",
  "Sleep report": "Referto del sonno",
  Vaccination: "Vaccinazione",
  "Vaccination record": "Libretto delle vaccinazioni",
  "Visit report": "Referto della visita",
  "Vitamin D test": "Esame della vitamina D",
  "Vitamin D result": "Risultato della vitamina D",
  "Letter to your family doctor": "Lettera al suo medico di base",
};

/** Translations of texts that contain a number, date or name. */
const translationPatterns: [RegExp, string][] = [
  [/^the number ending in (\d+)$/, "un numero che finisce con $1"],
  [
    /^Appointments can be cancelled until (\d+) hours before\. Please call (.+)\.$/,
    "Gli appuntamenti si annullano fino a $1 ore prima. Chiami il $2.",
  ],
  [
    /^We have sent a code to the number that the clinic knows, (.+)\.$/,
    "Abbiamo mandato un codice al numero che la clinica conosce, $1.",
  ],
  [/^We have sent the document to (.+)\.$/, "Abbiamo mandato il documento a $1."],
  [/^This service is for patients from (\d+) to (\d+) years\.$/, "Questa prestazione è per pazienti da $1 a $2 anni."],
  [
    /^You can book (\d+) coming appointments for the same service online\. Please call us for more\.$/,
    "Online può avere $1 prossimi appuntamenti per la stessa prestazione. Per altri ci chiami.",
  ],
  [/^(.+) does not cover this service without a request\.$/, "$1 non copre questa prestazione senza una richiesta."],
  [/^(.+) has been called in\.$/, "Abbiamo chiamato $1."],
  [/^Please write at most (\d+) characters\.$/, "Scriva al massimo $1 caratteri."],
  [/^The number has (\d+) digits\.$/, "Il numero ha $1 cifre."],
  [
    /^<p>This earlier time has become free\. Would you like it instead of your appointment on (.+) at (.+)\?<\/p>$/,
    "<p>Si è liberato questo orario. Lo vuole al posto del suo appuntamento del $1 alle $2?</p>",
  ],
  [
    /^An earlier time has become free for you: (.+) at (.+)\. Would you like it instead of your appointment\?$/,
    "Si è liberato un orario prima: $1 alle $2. Lo vuole al posto del suo appuntamento?",
  ],
];

/**
 * Matches the response of a duplicate check: a code, an id or contact, and a message for the user. Only the message is
 * translated.
 */
const codePrefixPattern = /^([a-z]+###[^|]*\|)(.+)$/;

/**
 * The English wording itself is the key, so letter case, punctuation, spaces and markup must agree
 * exactly with an entry. If somebody rewords a message where it is produced, its key or pattern
 * here has to change too. Otherwise nothing fails: the user just sees that one text in English,
 * because the last step falls back to the input. The steps run from the most specific to the most
 * general, and the first one that finds something ends the search.
 */
const translateText = (englishText: string): string => {
  // `exec` returns null when the text has no such prefix, and the empty array then leaves both
  // variables undefined. The skipped first element is the whole match. In "taken###7|This account
  // is blocked." the first group is "taken###7|", including the bar, and the second is "This
  // account is blocked.". The prefix must start with lowercase letters from a to z, and the bar
  // that ends it is the first one after the three hash signs. The dot doesn't match a line break,
  // so a message with several lines isn't split.
  const [, code, message] = codePrefixPattern.exec(englishText) ?? [];
  // The prefix goes back in front unchanged, so code that splits the response at the hash signs or
  // the bar still finds the same parts. The message runs through the whole function again and can
  // therefore match a table entry or a pattern: "taken###7|This account is blocked." becomes
  // "taken###7|Questo account è bloccato.". The recursion ends because the message is shorter than
  // the text it came from. This step has to come before the lookup, as the table has its keys
  // without prefixes.
  if (code && message) return code + translateText(message);
  // `Object.hasOwn` limits the lookup to entries of the table itself. The table is an ordinary
  // object, so a plain index access with a text such as "constructor" or "toString" would find an
  // inherited function, and the result would no longer be a string. Such words can turn up because
  // any string of a response may arrive here. The explicit undefined also gives the constant a
  // type that admits a missing entry, which the `Record` type alone doesn't show.
  const translation = Object.hasOwn(translations, englishText) ? translations[englishText] : undefined;
  // An exact entry takes precedence over the patterns. A text that a pattern would also match can
  // thus get its own wording by an entry in the table, without a change to the pattern. It also
  // keeps the common case cheap, since the regular expressions run only for texts that the table
  // lacks.
  if (translation !== undefined) return translation;
  // `find` returns the first pair whose expression matches, so the order of the list decides if
  // two patterns fit the same text. Some of them begin with a group that accepts any characters,
  // for example the one for "has been called in."; a narrower pattern with the same ending would
  // have to stand before it. The expressions are shared between calls and have no `g` flag. With
  // that flag, `test` would remember its position and could miss a match in the next call.
  const pattern = translationPatterns.find(([englishPattern]) => englishPattern.test(englishText));
  // The pair holds exactly the two arguments of `replace`, the expression and the replacement, and
  // its tuple type is what lets TypeScript accept the spread. Since the patterns are anchored at
  // both ends, the whole text is replaced: "This service is for patients from 6 to 14 years."
  // gives "Questa prestazione è per pazienti da 6 a 14 anni.". Captured parts are inserted as they
  // are and don't go through the translation themselves. A literal dollar sign in a replacement
  // has to be written as two.
  return pattern ? englishText.replace(...pattern) : englishText;
};

/** Translates all texts of a response that have an Italian translation. Other texts stay unchanged. */
export const translateToItalian = (content: unknown): unknown => {
  // Strings end the recursion. The name of the property that holds the string plays no part, so an
  // id or a code is looked up just like a title. It stays unchanged only because no entry or
  // pattern matches it. Before adding a short key, consider whether a response also uses that word
  // as a value that other code compares.
  if (typeof content === "string") return translateText(content);
  // Arrays need their own case before the one for objects, because `typeof` gives "object" for
  // them too and they would come out as plain objects with the keys "0", "1" and so on. Length and
  // order stay the same. `map` also passes the index and the array, which this function ignores as
  // it has one parameter; with an optional second parameter, it would receive the index there.
  if (Array.isArray(content)) return content.map(translateToItalian);
  // Numbers, booleans and undefined go back untouched, for example a `share` of 0.3. The first
  // condition is needed for null, whose `typeof` is "object": a `card` that is null would
  // otherwise reach `Object.entries`, which throws for null.
  if (!content || typeof content !== "object") return content;
  return Object.fromEntries(Object.entries(content).map(([name, value]) => [name, translateToItalian(value)]));
};
