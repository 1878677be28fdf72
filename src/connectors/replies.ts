/*
 * Holds the sentences that the assistant says about service connections, in seven languages, and
 * picks the table that fits what the user has said. The English table sets the shape that the
 * others are typed by, and it also answers for a language that has no table of its own. A caller
 * gets a whole table from the user's words, then reads a fixed sentence from it or calls a
 * function with the name, address or place to put in. The hint for a key takes the same path:
 * English speakers get the text that was handed in, others get a sentence built around a place
 * from the list at the end. Nothing here keeps state or carries anything out, so a caller must
 * choose the sentence that is true of what has happened.
 */
import { appNames } from '#rules/app-names'
import { tongueOf } from '#rules/language/languages'

/** What is said when services are connected, looked after and left by talking. */

const settings = `Settings → ${appNames.services}`

/** The link that opens the service, where nothing happens before the user has pressed its button. */
const link = (words: string, id: string) => `[${words}](vexora://connect?service=${id})`

/**
 * Without `as const` the texts are typed as plain strings and `isEnglish` as a boolean. Literal
 * types would bind every translation to the English words and to `true`, and no other table would
 * fit. A sentence added here has to be added to each language below as well, or the type check
 * fails.
 */
const english = {
  /** For what only English has a sentence of its own for. */
  isEnglish: true,
  // Sentences with a gap are functions, not texts joined by the caller, since the name stands in
  // another place from language to language: "Connect Notion" here is "Notion verbinden" in
  // German. The name goes in exactly as given.
  already: (name: string) => `${name} is already connected and working.`,
  never: (name: string) => `I can't connect ${name} yet.`,
  // For a sign-in that the server can't offer yet. The user can't mend this by pressing a button,
  // so unlike the two sentences after it, this one has no link.
  notSetUp: (name: string) => `The ${name} sign-in isn't set up yet — its sign-in details need to be added first.`,
  connect: (name: string, id: string) =>
    `${link(`Connect ${name}`, id)} — nothing happens until you tap Connect there.`,
  // For a request that failed because the service was missing. It tells the user to ask again, so
  // it fits where the request is not taken up by itself after the sign-in.
  connectFirst: (name: string, id: string) =>
    `${link(`Connect ${name}`, id)} — nothing happens until you tap Connect there, then ask me again.`,
  away: (name: string) => `${name} is not connected yet.`,
  // Says more than the sentence before it: that no action was carried out there. It may be used
  // only where that is certain.
  awayAndUndone: (name: string) => `${name} is not connected yet, so nothing has been done there.`,
  // Makes a promise about the key that the input below it has to keep: what is pasted must not
  // become a message in the chat.
  paste: (name: string) =>
    `Paste your ${name} token for ${name} below. It goes straight to the vault — it is never shown in the chat.`,
  /** English has a hint for each service. */
  keyFrom: (place: string) => `You get it at ${place}.`,
  // Claims that something was read from the service, so it is true only after such a read has
  // succeeded. For a key that was merely saved there is the next sentence.
  proven: (name: string) => `Done — ${name} is connected. I read one thing from it to prove it answers.`,
  // Goes with a key that could not be tested. `isUsable` in `records.ts` lets a service with a
  // stored key and the proof `unproven` count as usable, so the user can go on and ask for
  // something, as the sentence says.
  unproven: (name: string) =>
    `The key for ${name} is saved. It shows whether it works when you first ask me for something there.`,
  refused: 'The key is saved, but key not accepted, check it and try again.',
  // The field stands in the middle of the sentence, so it has to be a noun that reads well after
  // "the missing".
  incomplete: (field: string) => `The key is saved, but add the missing ${field} to finish setup.`,
  unverified: 'The key is saved, but not yet verified.',
  // Asks for the key once more, without the words about the vault that the first request has.
  pasteAgain: (name: string) => `Paste your ${name} token for ${name} below.`,
  /** Of what only a mail program can do. */
  mailStays:
    'I can find, read, send and answer mails, but not forward, archive or delete them. Do that in your mail program.',
  which: 'Which connection do you mean?',
  // Here the name is the one that was looked for and not found, so it need not be the name of a
  // real service. That is why it stands in quotation marks, which the sentences about known
  // services don't have.
  unknown: (name: string) => `I could not find a connection called "${name}".`,
  none: `Nothing is connected right now. Connect a service in ${settings}.`,
  // Takes one text with the names already joined, not a list: `all('Notion, Linear')` gives
  // "Connected: Notion, Linear." An empty text would leave "Connected: .", so the caller says
  // `none` when there is nothing to name.
  all: (names: string) => `Connected: ${names}.`,
  states: { connected: 'connected', attention: 'attention', disconnected: 'disconnected' },
  // This sentence and the next two have the same keys as the short labels in `states`. Neither set
  // has anything for `pending`, which `connState76` can also return, so whoever looks a sentence
  // up by state has to settle that case first.
  connected: (name: string) => `${name} is connected.`,
  disconnected: (name: string) => `${name} is not connected.`,
  attention: (name: string) => `${name} is connected but needs attention — open it in ${settings}.`,
  ways: 'For a connection I can tell you its status, connect or disconnect it — which one?',
  /** Of what may be read there. */
  reading: {
    // The three keys are the values that `perms` holds in a connector's record, so the setting
    // that was just stored can pick its own confirmation. All three speak of the change as done
    // and belong after it was saved.
    allow: (name: string) => `Reading from ${name} is turned on now.`,
    ask: (name: string) => `Reading from ${name} is set to ask first now.`,
    deny: (name: string) => `Reading from ${name} is turned off now.`,
  },
  // The user may say the quoted example back word for word. Whatever understands such requests has
  // to know it in each language that quotes one, and a change to the wording here touches that
  // too.
  howToRead: (name: string) =>
    `Say whether reading from ${name} should be on, ask first, or off — for example "turn off reading for ${name}".`,
  // Without a connection there is no reading to allow or forbid, so this takes the place of the
  // confirmations above and sends the user to connect first.
  nothingToRead: (name: string) => `${name} isn't connected, so there is nothing to switch off. Connect it first.`,
  /** Of the end of a connection. */
  disconnect: (name: string) => `Disconnect ${name}`,
  // One of two answers for when there is nothing to cut. This one is for a service that really is
  // not connected.
  nothingToEnd: (name: string) => `${name} is not connected — nothing to disconnect.`,
  // For a service that runs on the server's own key. `connState76` calls such a service connected
  // although the user has no record of it, so "not connected" would contradict the status that the
  // user sees.
  ofServer: (name: string) => `${name} works with the key of your Vexora server, so there is nothing to disconnect.`,
  // The question comes before the act. `yesEnd` and `keep` are the two answers to it, and `kept`
  // is what is said after the second.
  end: (name: string) => `Disconnect ${name}? This signs it out of Vexora.`,
  yesEnd: 'Yes, disconnect it',
  keep: 'Keep it',
  kept: 'Kept it — still connected.',
  // One of three outcomes of a disconnect, for when it is certain. `notEnded` says that the
  // sign-in still stands, `maybeEnded` that the provider has let go but proof is still awaited. To
  // mix them up would tell the user that access is gone while it may remain.
  ended: (name: string) => `${name} is disconnected.`,
  notEnded: `Disconnect did not go through — still signed in. Try again in ${settings}.`,
  maybeEnded:
    'Disconnect went through at the provider, but Vexora could not confirm the grant is gone yet — it will clear on the next check.',
  /** Of people to whom mail went without a question. */
  whichAddress: 'Which address should stop being always allowed?',
  // The address comes first and the service second. Both are strings, so a swap compiles and only
  // shows in the sentence. The record keeps allowed addresses in lower case, so an address has to
  // be lowered before it is looked up, or one that is allowed would seem not to be.
  neverAllowed: (address: string, name: string) => `${address} was not always allowed for ${name} — nothing changed.`,
  // Says that the permission is gone, so it belongs after the address was taken out of the record.
  // Mail can still go to that address, but with a question first.
  asksAgain: (address: string) => `${address} will no longer send without asking.`,
}

/**
 * Taken from the English table, so there is no second list of sentences to keep in step. A
 * translation that lacks a sentence, or gives it other parameters, doesn't compile.
 */
export type ConnectionReplies = typeof english

/**
 * Keyed by what `tongueOf` returns. There is no row for English: a missing row leads to the
 * English table. A new language needs a complete row here, and its key has to be one that
 * `tongueOf` can return, or it is never used.
 */
const replies: Readonly<Record<string, ConnectionReplies>> = {
  de: {
    isEnglish: false,
    // The parameters need no types in the translations, since they follow from
    // `ConnectionReplies`. A translation may leave out a trailing parameter, but it can't ask for
    // one that English doesn't have.
    already: (name) => `${name} ist schon verbunden und funktioniert.`,
    never: (name) => `${name} kann ich noch nicht verbinden.`,
    notSetUp: (name) =>
      `Die Anmeldung bei ${name} ist hier noch nicht eingerichtet. Das macht, wer diesen Vexora-Server betreibt.`,
    // "Connect" stays English in every translation because it quotes the label of the button that
    // the user is to press. If that label is ever translated, these sentences have to change with
    // it.
    connect: (name, id) => `${link(`${name} verbinden`, id)}. Es geschieht nichts, bevor du dort auf „Connect“ tippst.`,
    connectFirst: (name, id) =>
      `${link(`${name} verbinden`, id)}. Es geschieht nichts, bevor du dort auf „Connect“ tippst. Frag mich danach noch einmal.`,
    away: (name) => `${name} ist noch nicht verbunden.`,
    awayAndUndone: (name) => `${name} ist noch nicht verbunden, also ist dort nichts geschehen.`,
    paste: (name) =>
      `Füge unten deinen Schlüssel für ${name} ein. Er geht direkt in den Tresor und erscheint nie im Chat.`,
    // The place follows a colon, so a path such as "Figma → Settings → Security" fits in without a
    // preposition or an ending. The other translations do the same.
    keyFrom: (place) => `Du bekommst ihn hier: ${place}.`,
    proven: (name) => `Fertig, ${name} ist verbunden. Ich habe dort zur Probe etwas gelesen.`,
    unproven: (name) =>
      `Der Schlüssel für ${name} ist gespeichert. Ob er funktioniert, zeigt sich, wenn du zum ersten Mal etwas von dort willst.`,
    refused: 'Der Schlüssel ist gespeichert, wurde aber nicht angenommen. Prüf ihn und versuch es noch einmal.',
    // The field is set after a colon, where English has it within the sentence. So its name needs
    // no article or case and can be put in as it comes. The other translations follow this.
    incomplete: (field) => `Der Schlüssel ist gespeichert, es fehlt aber noch: ${field}.`,
    unverified: 'Der Schlüssel ist gespeichert, aber noch nicht geprüft.',
    pasteAgain: (name) => `Füge unten deinen Schlüssel für ${name} ein.`,
    mailStays:
      'Ich kann Mails finden, vorlesen, senden und beantworten, aber nicht weiterleiten, archivieren oder löschen. Das geht in deinem Mailprogramm.',
    which: 'Welche Verbindung meinst du?',
    unknown: (name) => `Eine Verbindung namens „${name}“ finde ich nicht.`,
    none: `Im Moment ist nichts verbunden. Einen Dienst verbindest du in ${settings}.`,
    all: (names) => `Verbunden: ${names}.`,
    states: { connected: 'verbunden', attention: 'braucht dich', disconnected: 'getrennt' },
    connected: (name) => `${name} ist verbunden.`,
    disconnected: (name) => `${name} ist nicht verbunden.`,
    attention: (name) => `${name} ist verbunden, braucht dich aber: Öffne es in ${settings}.`,
    ways: 'Ich kann dir sagen, ob etwas verbunden ist, es verbinden oder trennen. Was davon soll es sein?',
    reading: {
      // The translations say what the assistant itself may do now, where English speaks of a
      // switch. The keys still mean the same: read freely, ask before, don't read.
      allow: (name) => `Bei ${name} darf ich jetzt lesen.`,
      ask: (name) => `Bevor ich bei ${name} lese, frage ich jetzt.`,
      deny: (name) => `Bei ${name} lese ich jetzt nicht mehr.`,
    },
    howToRead: (name) =>
      `Soll ich bei ${name} lesen dürfen, vorher fragen oder gar nicht lesen? Sag zum Beispiel „Schalte das Lesen für ${name} aus“.`,
    nothingToRead: (name) => `${name} ist nicht verbunden, also gibt es nichts zu schalten. Verbinde es zuerst.`,
    // The same words open the question in `end`, but here they are a label and stay without
    // punctuation.
    disconnect: (name) => `${name} trennen`,
    nothingToEnd: (name) => `${name} ist nicht verbunden, es gibt nichts zu trennen.`,
    ofServer: (name) => `${name} nutzt den Schlüssel deines Vexora-Servers, es gibt nichts zu trennen.`,
    end: (name) => `${name} trennen? Vexora wird dort abgemeldet.`,
    yesEnd: 'Ja, trennen',
    keep: 'Behalten',
    kept: 'Gut, es bleibt verbunden.',
    ended: (name) => `${name} ist getrennt.`,
    notEnded: `Das Trennen hat nicht geklappt, du bist noch angemeldet. Versuch es noch einmal in ${settings}.`,
    maybeEnded:
      'Beim Anbieter ist es getrennt, nur bestätigt ist es noch nicht. Bei der nächsten Prüfung verschwindet es.',
    whichAddress: 'Welche Adresse soll nicht mehr immer erlaubt sein?',
    neverAllowed: (address, name) => `${address} war bei ${name} nicht immer erlaubt. Es bleibt, wie es war.`,
    asksAgain: (address) => `Bevor etwas an ${address} geht, frage ich wieder.`,
  },
  es: {
    isEnglish: false,
    // Spanish speaks to the user as "tú", just as German, French and Italian use the familiar
    // form. New sentences should keep to it.
    already: (name) => `${name} ya está conectado y funciona.`,
    never: (name) => `Todavía no puedo conectar ${name}.`,
    notSetUp: (name) =>
      `El inicio de sesión de ${name} aún no está preparado aquí. Lo hace quien lleva este servidor de Vexora.`,
    connect: (name, id) => `${link(`Conectar ${name}`, id)}. No pasa nada hasta que pulses «Connect» allí.`,
    connectFirst: (name, id) =>
      `${link(`Conectar ${name}`, id)}. No pasa nada hasta que pulses «Connect» allí. Después, pídemelo otra vez.`,
    away: (name) => `${name} aún no está conectado.`,
    awayAndUndone: (name) => `${name} aún no está conectado, así que allí no se ha hecho nada.`,
    paste: (name) => `Pega abajo tu clave de ${name}. Va directa a la caja fuerte y nunca aparece en el chat.`,
    keyFrom: (place) => `La consigues aquí: ${place}.`,
    proven: (name) => `Hecho, ${name} está conectado. He leído algo allí para comprobarlo.`,
    unproven: (name) =>
      `La clave de ${name} está guardada. Se verá si funciona la primera vez que me pidas algo de allí.`,
    refused: 'La clave está guardada, pero no ha sido aceptada. Revísala e inténtalo de nuevo.',
    incomplete: (field) => `La clave está guardada, pero aún falta: ${field}.`,
    unverified: 'La clave está guardada, pero aún sin comprobar.',
    pasteAgain: (name) => `Pega abajo tu clave de ${name}.`,
    mailStays:
      'Puedo buscar, leer, enviar y contestar correos, pero no reenviarlos, archivarlos ni borrarlos. Hazlo en tu programa de correo.',
    which: '¿A qué conexión te refieres?',
    unknown: (name) => `No encuentro ninguna conexión llamada «${name}».`,
    none: `Ahora no hay nada conectado. Conecta un servicio en ${settings}.`,
    all: (names) => `Conectado: ${names}.`,
    states: { connected: 'conectado', attention: 'necesita atención', disconnected: 'desconectado' },
    connected: (name) => `${name} está conectado.`,
    disconnected: (name) => `${name} no está conectado.`,
    attention: (name) => `${name} está conectado, pero necesita tu atención: ábrelo en ${settings}.`,
    ways: 'Puedo decirte si algo está conectado, conectarlo o desconectarlo. ¿Qué prefieres?',
    reading: {
      allow: (name) => `Ahora puedo leer en ${name}.`,
      ask: (name) => `Ahora pregunto antes de leer en ${name}.`,
      deny: (name) => `Ya no leo en ${name}.`,
    },
    howToRead: (name) =>
      `¿Puedo leer en ${name}, pregunto antes o no leo nada? Di, por ejemplo, «Desactiva la lectura de ${name}».`,
    nothingToRead: (name) => `${name} no está conectado, así que no hay nada que cambiar. Conéctalo primero.`,
    disconnect: (name) => `Desconectar ${name}`,
    nothingToEnd: (name) => `${name} no está conectado, no hay nada que desconectar.`,
    ofServer: (name) => `${name} usa la clave de tu servidor de Vexora, no hay nada que desconectar.`,
    // Says that the session there is closed. French, Italian and Portuguese tell the user instead
    // that Vexora loses its access; the act behind the question is the same.
    end: (name) => `¿Desconectar ${name}? Se cierra la sesión de Vexora allí.`,
    yesEnd: 'Sí, desconectar',
    keep: 'Dejarlo así',
    kept: 'Bien, sigue conectado.',
    ended: (name) => `${name} está desconectado.`,
    notEnded: `No se ha podido desconectar, la sesión sigue abierta. Inténtalo de nuevo en ${settings}.`,
    maybeEnded:
      'El proveedor lo ha desconectado, pero aún no está confirmado. Desaparecerá en la próxima comprobación.',
    whichAddress: '¿Qué dirección debe dejar de estar siempre permitida?',
    neverAllowed: (address, name) => `${address} no estaba siempre permitida en ${name}. Todo sigue igual.`,
    asksAgain: (address) => `Antes de enviar algo a ${address}, vuelvo a preguntar.`,
  },
  fr: {
    isEnglish: false,
    // French is full of straight apostrophes, so fixed texts that hold one stand in double quotes,
    // and those with a gap in backticks. In single quotes the apostrophe would end the text.
    already: (name) => `${name} est déjà connecté et fonctionne.`,
    never: (name) => `Je ne peux pas encore connecter ${name}.`,
    notSetUp: (name) =>
      `La connexion à ${name} n'est pas encore préparée ici. C'est à la personne qui gère ce serveur Vexora de le faire.`,
    connect: (name, id) =>
      `${link(`Connecter ${name}`, id)}. Rien ne se passe avant que tu appuies sur « Connect » là-bas.`,
    connectFirst: (name, id) =>
      `${link(`Connecter ${name}`, id)}. Rien ne se passe avant que tu appuies sur « Connect » là-bas. Ensuite, redemande-le-moi.`,
    away: (name) => `${name} n'est pas encore connecté.`,
    awayAndUndone: (name) => `${name} n'est pas encore connecté, donc rien n'y a été fait.`,
    paste: (name) =>
      `Colle ta clé pour ${name} ci-dessous. Elle va directement dans le coffre et n'apparaît jamais dans la conversation.`,
    keyFrom: (place) => `Tu la trouves ici : ${place}.`,
    proven: (name) => `C'est fait, ${name} est connecté. J'y ai lu quelque chose pour vérifier.`,
    unproven: (name) =>
      `La clé pour ${name} est enregistrée. On verra si elle fonctionne à ta première demande pour ce service.`,
    refused: "La clé est enregistrée, mais elle n'a pas été acceptée. Vérifie-la et réessaie.",
    incomplete: (field) => `La clé est enregistrée, mais il manque encore : ${field}.`,
    unverified: 'La clé est enregistrée, mais pas encore vérifiée.',
    pasteAgain: (name) => `Colle ta clé pour ${name} ci-dessous.`,
    mailStays:
      'Je peux trouver, lire, envoyer des mails et y répondre, mais pas les transférer, les archiver ni les supprimer. Fais-le dans ta messagerie.',
    which: 'De quelle connexion parles-tu ?',
    unknown: (name) => `Je ne trouve pas de connexion nommée « ${name} ».`,
    none: `Rien n'est connecté pour le moment. Connecte un service dans ${settings}.`,
    all: (names) => `Connecté : ${names}.`,
    states: { connected: 'connecté', attention: 'à vérifier', disconnected: 'déconnecté' },
    connected: (name) => `${name} est connecté.`,
    disconnected: (name) => `${name} n'est pas connecté.`,
    attention: (name) => `${name} est connecté, mais demande ton attention : ouvre-le dans ${settings}.`,
    ways: 'Je peux te dire si un service est connecté, le connecter ou le déconnecter. Que veux-tu ?',
    reading: {
      allow: (name) => `Je peux maintenant lire dans ${name}.`,
      ask: (name) => `Je demande maintenant avant de lire dans ${name}.`,
      deny: (name) => `Je ne lis plus dans ${name}.`,
    },
    howToRead: (name) =>
      `Puis-je lire dans ${name}, demander d'abord ou ne rien lire ? Dis par exemple « Désactive la lecture de ${name} ».`,
    nothingToRead: (name) => `${name} n'est pas connecté, il n'y a donc rien à régler. Connecte-le d'abord.`,
    disconnect: (name) => `Déconnecter ${name}`,
    nothingToEnd: (name) => `${name} n'est pas connecté, il n'y a rien à déconnecter.`,
    ofServer: (name) => `${name} utilise la clé de ton serveur Vexora, il n'y a rien à déconnecter.`,
    end: (name) => `Déconnecter ${name} ? Vexora n'y aura plus accès.`,
    yesEnd: 'Oui, déconnecter',
    keep: 'Garder',
    kept: 'Bien, il reste connecté.',
    ended: (name) => `${name} est déconnecté.`,
    notEnded: `La déconnexion n'a pas abouti, la session est toujours ouverte. Réessaie dans ${settings}.`,
    maybeEnded:
      "C'est déconnecté chez le fournisseur, mais pas encore confirmé. Cela disparaîtra à la prochaine vérification.",
    whichAddress: 'Quelle adresse ne doit plus être toujours autorisée ?',
    neverAllowed: (address, name) => `${address} n'était pas toujours autorisée pour ${name}. Rien n'a changé.`,
    asksAgain: (address) => `Avant d'envoyer quelque chose à ${address}, je redemande.`,
  },
  it: {
    isEnglish: false,
    already: (name) => `${name} è già collegato e funziona.`,
    never: (name) => `Non posso ancora collegare ${name}.`,
    // Italian has the curved apostrophe throughout, so its fixed texts can stand in single quotes
    // without escaping.
    notSetUp: (name) => `L’accesso a ${name} non è ancora predisposto qui. Lo fa chi gestisce questo server di Vexora.`,
    connect: (name, id) => `${link(`Collega ${name}`, id)}. Non succede nulla finché non tocchi «Connect» lì.`,
    connectFirst: (name, id) =>
      `${link(`Collega ${name}`, id)}. Non succede nulla finché non tocchi «Connect» lì. Poi chiedimelo di nuovo.`,
    away: (name) => `${name} non è ancora collegato.`,
    awayAndUndone: (name) => `${name} non è ancora collegato, quindi lì non è stato fatto nulla.`,
    paste: (name) =>
      `Incolla qui sotto la tua chiave per ${name}. Va direttamente nella cassaforte e non appare mai nella chat.`,
    keyFrom: (place) => `La trovi qui: ${place}.`,
    proven: (name) => `Fatto, ${name} è collegato. Ho letto qualcosa lì per verificarlo.`,
    unproven: (name) =>
      `La chiave per ${name} è salvata. Si vedrà se funziona la prima volta che mi chiedi qualcosa da lì.`,
    refused: 'La chiave è salvata, ma non è stata accettata. Controllala e riprova.',
    incomplete: (field) => `La chiave è salvata, ma manca ancora: ${field}.`,
    unverified: 'La chiave è salvata, ma non ancora verificata.',
    pasteAgain: (name) => `Incolla qui sotto la tua chiave per ${name}.`,
    mailStays:
      'Posso trovare, leggere, inviare le mail e rispondere, ma non inoltrarle, archiviarle o eliminarle. Fallo nel tuo programma di posta.',
    which: 'Quale collegamento intendi?',
    unknown: (name) => `Non trovo nessun collegamento chiamato «${name}».`,
    none: `Ora non è collegato nulla. Collega un servizio in ${settings}.`,
    all: (names) => `Collegati: ${names}.`,
    states: { connected: 'collegato', attention: 'da controllare', disconnected: 'scollegato' },
    connected: (name) => `${name} è collegato.`,
    disconnected: (name) => `${name} non è collegato.`,
    attention: (name) => `${name} è collegato, ma va controllato: aprilo in ${settings}.`,
    ways: 'Posso dirti se un servizio è collegato, collegarlo o scollegarlo. Che cosa preferisci?',
    reading: {
      allow: (name) => `Ora posso leggere in ${name}.`,
      ask: (name) => `Ora chiedo prima di leggere in ${name}.`,
      deny: (name) => `Non leggo più in ${name}.`,
    },
    howToRead: (name) =>
      `Posso leggere in ${name}, chiedo prima o non leggo affatto? Di’ per esempio «Disattiva la lettura di ${name}».`,
    nothingToRead: (name) => `${name} non è collegato, quindi non c’è nulla da cambiare. Prima collegalo.`,
    disconnect: (name) => `Scollega ${name}`,
    nothingToEnd: (name) => `${name} non è collegato, non c’è nulla da scollegare.`,
    ofServer: (name) => `${name} usa la chiave del tuo server di Vexora, non c’è nulla da scollegare.`,
    end: (name) => `Scollegare ${name}? Vexora non vi avrà più accesso.`,
    yesEnd: 'Sì, scollega',
    keep: 'Lascia così',
    kept: 'Bene, resta collegato.',
    ended: (name) => `${name} è scollegato.`,
    notEnded: `Non è stato possibile scollegarlo, la sessione è ancora aperta. Riprova in ${settings}.`,
    maybeEnded: 'Presso il fornitore è scollegato, ma non è ancora confermato. Sparirà al prossimo controllo.',
    whichAddress: 'Quale indirizzo non deve più essere sempre consentito?',
    neverAllowed: (address, name) => `${address} non era sempre consentito per ${name}. Non è cambiato nulla.`,
    asksAgain: (address) => `Prima di inviare qualcosa a ${address}, chiedo di nuovo.`,
  },
  pt: {
    isEnglish: false,
    // Portuguese speaks to the user as "você", with the verb forms and "sua" that go with it, not
    // with the "tu" of the other Romance languages here.
    already: (name) => `${name} já está conectado e funcionando.`,
    never: (name) => `Ainda não consigo conectar ${name}.`,
    notSetUp: (name) =>
      `O acesso a ${name} ainda não está preparado aqui. Isso é feito por quem cuida deste servidor do Vexora.`,
    connect: (name, id) => `${link(`Conectar ${name}`, id)}. Nada acontece até você tocar em “Connect” lá.`,
    connectFirst: (name, id) =>
      `${link(`Conectar ${name}`, id)}. Nada acontece até você tocar em “Connect” lá. Depois, peça de novo.`,
    away: (name) => `${name} ainda não está conectado.`,
    awayAndUndone: (name) => `${name} ainda não está conectado, então nada foi feito lá.`,
    paste: (name) => `Cole abaixo a sua chave de ${name}. Ela vai direto para o cofre e nunca aparece na conversa.`,
    keyFrom: (place) => `Você a encontra aqui: ${place}.`,
    proven: (name) => `Feito, ${name} está conectado. Li algo lá para conferir.`,
    unproven: (name) =>
      `A chave de ${name} está salva. Vai dar para ver se funciona na primeira vez que você pedir algo de lá.`,
    refused: 'A chave está salva, mas não foi aceita. Confira e tente de novo.',
    incomplete: (field) => `A chave está salva, mas ainda falta: ${field}.`,
    unverified: 'A chave está salva, mas ainda não foi verificada.',
    pasteAgain: (name) => `Cole abaixo a sua chave de ${name}.`,
    mailStays:
      'Consigo encontrar, ler, enviar e responder e-mails, mas não encaminhar, arquivar ou apagar. Faça isso no seu programa de e-mail.',
    which: 'De qual conexão você está falando?',
    unknown: (name) => `Não encontro nenhuma conexão chamada “${name}”.`,
    none: `Nada está conectado agora. Conecte um serviço em ${settings}.`,
    all: (names) => `Conectado: ${names}.`,
    states: { connected: 'conectado', attention: 'precisa de atenção', disconnected: 'desconectado' },
    connected: (name) => `${name} está conectado.`,
    disconnected: (name) => `${name} não está conectado.`,
    attention: (name) => `${name} está conectado, mas precisa da sua atenção: abra em ${settings}.`,
    ways: 'Posso dizer se algo está conectado, conectar ou desconectar. O que você prefere?',
    reading: {
      allow: (name) => `Agora posso ler em ${name}.`,
      ask: (name) => `Agora pergunto antes de ler em ${name}.`,
      deny: (name) => `Não leio mais em ${name}.`,
    },
    howToRead: (name) =>
      `Posso ler em ${name}, pergunto antes ou não leio nada? Diga, por exemplo, “Desative a leitura de ${name}”.`,
    nothingToRead: (name) => `${name} não está conectado, então não há nada para mudar. Conecte primeiro.`,
    disconnect: (name) => `Desconectar ${name}`,
    nothingToEnd: (name) => `${name} não está conectado, não há nada para desconectar.`,
    ofServer: (name) => `${name} usa a chave do seu servidor do Vexora, não há nada para desconectar.`,
    end: (name) => `Desconectar ${name}? O Vexora perde o acesso.`,
    yesEnd: 'Sim, desconectar',
    keep: 'Deixar assim',
    kept: 'Certo, continua conectado.',
    ended: (name) => `${name} está desconectado.`,
    notEnded: `Não foi possível desconectar, a sessão continua aberta. Tente de novo em ${settings}.`,
    maybeEnded: 'No provedor já está desconectado, mas ainda falta a confirmação. Some na próxima verificação.',
    whichAddress: 'Que endereço deve deixar de ser sempre permitido?',
    neverAllowed: (address, name) => `${address} não era sempre permitido em ${name}. Nada mudou.`,
    asksAgain: (address) => `Antes de enviar algo para ${address}, volto a perguntar.`,
  },
  zh: {
    isEnglish: false,
    // Chinese sentences end with full-width marks, and a name in running text is set off by
    // spaces. Inside quotation marks, as in `unknown`, the spaces are left out.
    already: (name) => `${name} 已经连接，可以正常使用。`,
    never: (name) => `我还不能连接 ${name}。`,
    notSetUp: (name) => `这里还没有设置好 ${name} 的登录，需要由管理这台 Vexora 服务器的人来设置。`,
    connect: (name, id) => `${link(`连接 ${name}`, id)}。在你点按那里的“Connect”之前，什么都不会发生。`,
    connectFirst: (name, id) =>
      `${link(`连接 ${name}`, id)}。在你点按那里的“Connect”之前，什么都不会发生。之后请再问我一次。`,
    away: (name) => `${name} 还没有连接。`,
    awayAndUndone: (name) => `${name} 还没有连接，所以那里什么都没有改动。`,
    paste: (name) => `请在下面粘贴你的 ${name} 密钥。它会直接存入保险库，不会显示在对话中。`,
    keyFrom: (place) => `可以在这里获取：${place}。`,
    proven: (name) => `好了，${name} 已连接。我在那里读取了一项内容来确认。`,
    unproven: (name) => `${name} 的密钥已保存。你第一次让我在那里做事时，就会知道它能不能用。`,
    refused: '密钥已保存，但没有被接受。请检查后再试。',
    incomplete: (field) => `密钥已保存，但还缺少：${field}。`,
    unverified: '密钥已保存，但还没有验证。',
    pasteAgain: (name) => `请在下面粘贴你的 ${name} 密钥。`,
    mailStays: '我可以查找、朗读、发送和回复邮件，但不能转发、归档或删除。请在你的邮件程序中操作。',
    which: '你指的是哪个连接？',
    unknown: (name) => `找不到名为“${name}”的连接。`,
    none: `现在没有连接任何服务。可以在 ${settings} 中连接。`,
    // Only the colon and the full stop are Chinese here. What separates the names was decided by
    // whoever joined them.
    all: (names) => `已连接：${names}。`,
    states: { connected: '已连接', attention: '需要处理', disconnected: '未连接' },
    connected: (name) => `${name} 已连接。`,
    disconnected: (name) => `${name} 没有连接。`,
    attention: (name) => `${name} 已连接，但需要你处理：请在 ${settings} 中打开它。`,
    ways: '我可以告诉你某个服务是否已连接，也可以连接或断开它。你想要哪一种？',
    reading: {
      allow: (name) => `现在我可以读取 ${name}。`,
      ask: (name) => `现在我会先问你，再读取 ${name}。`,
      deny: (name) => `我不再读取 ${name}。`,
    },
    // The only table that gives no example to repeat; it just asks which of the three settings is
    // wanted.
    howToRead: (name) => `对于 ${name}，我可以直接读取、先问你，还是完全不读取？`,
    nothingToRead: (name) => `${name} 没有连接，所以没有什么可以设置。请先连接它。`,
    disconnect: (name) => `断开 ${name}`,
    nothingToEnd: (name) => `${name} 没有连接，不需要断开。`,
    ofServer: (name) => `${name} 使用的是你的 Vexora 服务器的密钥，不需要断开。`,
    end: (name) => `要断开 ${name} 吗？Vexora 将在那里退出登录。`,
    yesEnd: '是，断开',
    keep: '保留',
    kept: '好的，保持连接。',
    ended: (name) => `${name} 已断开。`,
    notEnded: `没有断开成功，仍处于登录状态。请在 ${settings} 中再试一次。`,
    maybeEnded: '服务方已经断开，但还没有得到确认。下次检查时它会消失。',
    whichAddress: '哪个地址不再始终允许？',
    neverAllowed: (address, name) => `${address} 在 ${name} 中本来就不是始终允许的，没有任何改动。`,
    asksAgain: (address) => `以后发送给 ${address} 之前，我会先问你。`,
  },
}

/** In the language of what the user has said. */
export const connectionRepliesTo = (said: string): ConnectionReplies => replies[tongueOf(said)] ?? english

/** Where people find the key of a service, by the names that its own pages have. */
const places: Readonly<Record<string, string>> = {
  github: 'GitHub → Settings → Developer settings',
  notion: 'notion.so/profile/integrations',
  todoist: 'Todoist → Settings → Integrations → Developer',
  figma: 'Figma → Settings → Security',
  asana: 'app.asana.com/0/my-apps',
  linear: 'Linear → Settings → Security & access',
  airtable: 'airtable.com/create/tokens',
  vercel: 'Vercel → Account Settings → Tokens',
  calendly: 'Calendly → Integrations → API & webhooks',
  readwise: 'readwise.io/access_token',
  granola: 'Granola → Settings → API',
  postiz: 'Postiz → Settings → Developers',
  printify: 'Printify → Account → Connections',
  hubspot: 'HubSpot → Settings → Integrations → Private Apps',
  klaviyo: 'Klaviyo → Settings → API keys',
  ticketmaster: 'developer.ticketmaster.com',
  facebook: 'developers.facebook.com',
  instagram: 'developers.facebook.com',
  threads: 'developers.facebook.com',
  metaads: 'developers.facebook.com',
  places: 'console.cloud.google.com → APIs & Services → Credentials',
  ifttt: 'ifttt.com → Webhooks',
}

/** What stands below the request for a key. */
export function keyHintFor(id: string, hint: string, said: string): string {
  // The language follows from what the user has said, not from the hint. The functions in the
  // tables don't use `this`, so `keyFrom` can be taken out of its table and called alone.
  const { isEnglish, keyFrom } = connectionRepliesTo(said)
  // The hint that is handed in is English, so it is passed on only here. That also covers a
  // language without a table, since it gets the English one, where `isEnglish` is true.
  if (isEnglish) return hint
  // The check for an own key matters because `places` is a plain object: an id such as
  // `constructor` would otherwise find an inherited function, which counts as true and would end
  // up in the sentence.
  const place = Object.hasOwn(places, id) ? places[id] : ''
  // For `notion` and a German request this gives "Du bekommst ihn hier:
  // notion.so/profile/integrations." For an id without a place, such as `gmail`, the result is
  // empty: no hint at all, neither a sentence with a gap nor the English one. Whoever shows it has
  // to cope with an empty text.
  return place ? keyFrom(place) : ''
}
