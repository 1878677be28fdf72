/*
 * Holds the sentences for talk about mail, plans, connected services and automatic answers, in
 * English and in six translations. The English table comes first because its inferred shape
 * becomes the type the translations must fill: a key added there fails type checking until they
 * all have it. At the bottom, `accountRepliesTo` hands the user's words to `tongueOf` and takes
 * the table under the key it returns, or English when there is none. The entries are fixed strings
 * or functions that put names, counts and ready-worded phrases into a sentence. Nothing here is
 * changed at run time, and only `ago` depends on the clock.
 */
import { tongueOf } from '#rules/language/languages'
import { agoInWords } from '#rules/records/devices'

/** What is said of the user's mail, and of what their connected services know together. */

interface Amount {
  /**
   * Left out or false, the phrase says nothing about the reading state; it does not claim that the
   * mails were read.
   */
  isUnread?: boolean
  /**
   * Goes into the phrase as it stands, behind the language's word for “from”. Undefined and an
   * empty string both drop that part, because the wordings test it for truth.
   */
  from?: string
  /**
   * Dropped when empty, like the sender. With both set it comes second: a count of 2 gives “2
   * mails from Anna about rent” in English.
   */
  about?: string
  /** There may be more than these. */
  isCut: boolean
}

/**
 * Do not mark this `as const`. Without it the strings widen to `string` and `isEnglish` widens to
 * `boolean`, which is what lets a translation put other words and `false` in the same places.
 * Narrowed to literal types, the shape would refuse them all.
 */
const english = {
  /** For what only English has words for. */
  isEnglish: true,
  /** How long ago something was. */
  ago: (at: number) => agoInWords(at, Date.now()),
  nothingThere: {
    messages: 'Nothing is connected yet in which people write to you. Connect Gmail, for example, then ask me again.',
    plans: 'Nothing is connected yet that knows your plans. Connect Google Calendar, for example, then ask me again.',
    figures: 'Nothing is connected yet that measures anything. Connect Instagram, for example, then ask me again.',
  },
  // `names` is one finished piece of text. Joining several services, with commas and an “and” in
  // the right language, has to happen before the call.
  mayLook: (names: string) => `Shall I look into ${names}?`,
  look: 'Look',
  no: 'Don’t',
  reminders: 'your reminders',
  tasks: 'your tasks',
  // `when` must read well in the middle of a sentence, such as “today”, which gives “Planned
  // today:”. The colon leaves the plans themselves to follow.
  planned: (when: string) => `Planned ${when}:`,
  // States flatly that there are no plans, so it fits only when all the sources could be read. If
  // one of them failed, `unsurePlans` is the honest answer.
  noPlans: (when: string, names: string) => `Nothing is planned ${when}, by ${names}.`,
  // `names` are the places that were read and held nothing, not the ones that failed. Passing the
  // failed ones would claim a search that did not happen.
  unsurePlans: (when: string, names: string) =>
    `I can’t tell whether anything is planned ${when}: not everything could be read. I found nothing in ${names}.`,
  everywhere: (when: string) => `Across your connected services, ${when}:`,
  nothing: (when: string, names: string) => `Nothing ${when} on ${names}.`,
  // `count` is how many are being shown, not how many are left. With 5 shown out of 12, pass 5:
  // “Gmail has more: these are 5 of them.”
  more: (name: string, count: number) => `${name} has more: these are ${count} of them.`,
  // `ago` is finished wording such as “5 minutes ago”, not a timestamp. The functions named `ago`
  // in these tables turn a time into it.
  away: (name: string, ago: string) => `${name} can’t be reached. What it says is from ${ago}.`,
  // Begins with its own blank and dash and has no full stop, so it can be put straight behind a
  // heading. Adding another blank before it would double the gap.
  awaySection: (ago: string) => ` — it can’t be reached, so this is from ${ago}`,
  mailUnseen: 'I did not look into your mail.',
  notRead: 'Not read:',
  notAllowed: 'you did not allow it.',
  readingOff: 'reading is turned off there.',
  /** Why a service has told nothing. English has the service's own sentence. */
  troubles: {} as Readonly<Record<string, string>>,
  noSubject: 'No subject',
  unread: 'unread',
  // Tests for exactly 1, so zero takes the plural: “0 files”, “1 file”, “2 files”.
  files: (count: number) => `${count} ${count === 1 ? 'file' : 'files'}`,
  attached: (names: string) => `Attached: ${names}`,
  // Builds a noun phrase from parts, and `filter(Boolean)` removes those that do not apply, so no
  // double blanks arise. Five unread mails from Anna with `isCut` set give “The latest 5 unread
  // mails from Anna”. “The latest” needs more than one mail, so a cut list of 1 is plain “1 mail”.
  // Zero becomes the word “No” with the singular: “No mail about rent”. The blank after “unread”
  // belongs to that part, as it shares an element with the noun.
  amount: (count: number, { isUnread, from, about, isCut }: Amount) =>
    [
      isCut && count > 1 ? `The latest ${count}` : String(count || 'No'),
      `${isUnread ? 'unread ' : ''}${count > 1 ? 'mails' : 'mail'}`,
      from && `from ${from}`,
      about && `about ${about}`,
    ]
      .filter(Boolean)
      .join(' '),
  // Zero is falsy and becomes the word “no”, with the plural noun: “You have no unread mails in
  // Primary.” The sentence names Primary, so the number has to be counted there and not over the
  // whole mailbox.
  countUnread: (count: number) => `You have ${count || 'no'} unread ${count === 1 ? 'mail' : 'mails'} in Primary.`,
  lastOne: 'That was the last of them.',
  // Zero is not turned into a word here, unlike in `countUnread`: it reads “only 0 mails”.
  listEnds: (count: number) => `That list has only ${count} ${count === 1 ? 'mail' : 'mails'}.`,
  gmailAway: (ago: string) => `Gmail can’t be reached. This is from ${ago}.`,
  /** Of a mail that is to go out. */
  send: 'Send this mail?',
  // An empty subject is replaced inside the quotation marks, so the question never shows an empty
  // pair of them.
  sendAnswer: (subject: string) => `Send this answer to “${subject || 'a mail without a subject'}”?`,
  ...{ to: 'To', cc: 'Cc', bcc: 'Bcc', from: 'From', subject: 'Subject', text: 'Text' },
  sendIt: 'Send',
  dontSend: 'Don’t send',
  always: (address: string) => `Always allow ${address}`,
  ranOut: 'That question ran out, so nothing was sent. Ask me again if you still want it.',
  notSent: 'Not sent.',
  // A complete sentence for when nothing follows. `sentText` says the same with a colon, for when
  // the text of the mail is shown below it.
  sent: (who: string) => `Sent to ${who}.`,
  sentText: (who: string) => `Sent to ${who}:`,
  // An empty `who` means that no recipient is known at all, so the question changes from “what is
  // the address” to “who is it for”.
  noAddress: (who: string) => (who ? `I have no address for ${who} — what is it?` : 'Who should the mail go to?'),
  soFar: 'This is what it will say:',
  // Needs a name. There is no wording for an empty `who` here, so the recipient should be settled
  // first, which is what `noAddress` asks about.
  whatText: (who: string) => `What should the mail to ${who} say?`,
  whichAddress: (who: string) => `Which address of ${who} do you mean?`,
  // With empty `words` the quoted part is left out altogether, as quoting nothing would look like
  // a broken search.
  noMail: (words: string) =>
    words ? `I found no mail for “${words}” in Gmail to answer.` : 'I found no mail in Gmail to answer.',
  unknownOutcome: 'I cannot tell whether the mail went out. Look under Sent in Gmail before you try again.',
  /** The record of what was asked of the services. */
  journal: {
    head: 'What has been read lately:',
    none: 'Nothing has been read from your services yet — the record is empty.',
    away: 'The server could not tell what was read just now. Try again in a moment.',
    // Both arguments are numbers, so swapping them would still compile. The number on display
    // comes first: 20 and 134 give “(showing the newest 20 of 134)”.
    newest: (shown: number, all: number) => `(showing the newest ${shown} of ${all})`,
    ...{ read: 'read', done: 'done', refused: 'refused' },
    times: (count: number) => `${count} times in all`,
  },
  /** Answers that go out by themselves. */
  auto: {
    /** When it can't be set, and why. */
    notWritten: (who: string, places: string) =>
      `I found no talk with ${who} on ${places}. I answer only people who have written to you there.`,
    // Tells the user that no automatic answer exists, so it is true only as long as nothing was
    // stored before the place failed to respond.
    silent: (place: string) => `${place} did not answer just now, so nothing is set. Try again in a moment.`,
    // Concerns one place, where `notWritten` takes a ready-joined text of all the places that were
    // searched.
    mayNot: (place: string) => `I can’t answer by myself: background sync is turned off for ${place}.`,
    which: 'Whom do you mean?',
    nowhere: 'Nothing is connected yet where I could answer for you.',
    whom: 'Whom shall I answer? I do that only for people whom you name, one at a time.',
    what: (who: string) => `What shall the answer to ${who} say?`,
    notSet: (who: string) => `Not set — ${who} gets no answer from me.`,
    // Person first, then place. Both are strings, so the compiler will not notice them the wrong
    // way round.
    ask: (who: string, place: string) => `Answer ${who} on ${place} for you from now on?`,
    // The asterisks are Markdown for bold and must stay in pairs, with the colon inside them. The
    // translations keep the same marks around their own label.
    only: (words: string) => `**Only when it says:** ${words}`,
    // An empty `when` stands for an automatic answer without a fixed end, and the user then reads
    // that it runs until they stop it.
    ends: (when: string) => `**Ends:** ${when || 'when you say stop'}`,
    // `often` has to complete the words “at most”, for example “once an hour”. The sentence makes
    // three promises: a limit on how often, silence once the user has answered, and a notice each
    // time. If the behaviour changes, this text and its translations have to change too.
    rule: (often: string) =>
      `When they write, this goes out without another question: at most ${often}, and not if you have answered yourself. You hear of it each time.`,
    yes: 'Answer for me',
    title: (who: string) => `Auto-reply to ${who}`,
    // Says that the automatic answer is already running, so it belongs after the setting up has
    // succeeded, not before.
    done: (who: string) => `Done — from now on I answer ${who}, also while Vexora is closed.`,
    // Puts words into the user's mouth. The quoted request should be one that is really
    // understood, in this language and in the translations, or the user is left with no working
    // way to end it.
    toEnd: (who: string) => `Say “stop the auto-reply to ${who}” to end it.`,
  },
}

/**
 * The shape shared by all the languages. The small objects spread into the table add their keys
 * directly to it, so the label for the recipient is read as `to`, not through a group; `read`,
 * `done` and `refused` likewise sit directly on `journal`.
 */
export type AccountReplies = typeof english

/**
 * Takes the language first and returns the function that words a time, so each translation binds
 * its own language once. `at` is in milliseconds since the epoch, as it is subtracted from
 * `Date.now()`. It must be a real number: NaN fails both comparisons below, ends up as a count of
 * days and makes `format` throw a RangeError.
 */
const relative = (tongue: string) => (at: number) => {
  // Rounds down to whole minutes. The lower limit of 0 covers a time slightly ahead of this clock,
  // which would otherwise be worded as lying in the future.
  const minutes = Math.max(0, Math.floor((Date.now() - at) / 60_000))
  // Picks the largest of three units that fits, always rounding down. 59 minutes stay minutes, 90
  // become 1 hour, and 1500 become 1 day, as 1440 minutes make a day. There is no larger unit, so
  // a time long past is still counted in days. `as const` keeps the unit a literal, which `format`
  // needs; a plain `string` would not be accepted.
  const [count, unit] =
    minutes < 60
      ? ([minutes, 'minute'] as const)
      : minutes < 1440
        ? ([Math.floor(minutes / 60), 'hour'] as const)
        : ([Math.floor(minutes / 1440), 'day'] as const)
  // The minus sign puts the count in the past. With `numeric: 'auto'` the formatter uses a word
  // where the language has one, so 1 day in German is “gestern” and not “vor 1 Tag”. The sentences
  // that take this text have to read well with both forms.
  return new Intl.RelativeTimeFormat(tongue, { numeric: 'auto' }).format(-count, unit)
}

/**
 * The keys must be exactly what `tongueOf` returns. English is left out on purpose of the lookup:
 * a key that is not here gives undefined at run time, though the type does not say so, and the
 * `??` in `accountRepliesTo` then takes the English table. The compiler checks the named entries
 * of a translation, but not the codes inside `troubles`, as that is a record of any strings. A
 * code added to one language has to be added to the others by hand.
 */
const replies: Readonly<Record<string, AccountReplies>> = {
  de: {
    isEnglish: false,
    ago: relative('de'),
    nothingThere: {
      messages:
        'Es ist noch nichts verbunden, wo dir jemand schreibt. Verbinde zum Beispiel Gmail und frag mich dann noch einmal.',
      plans:
        'Es ist noch nichts verbunden, das deine Pläne kennt. Verbinde zum Beispiel Google Calendar und frag mich dann noch einmal.',
      figures:
        'Es ist noch nichts verbunden, das etwas misst. Verbinde zum Beispiel Instagram und frag mich dann noch einmal.',
    },
    mayLook: (names) => `Soll ich bei ${names} nachsehen?`,
    look: 'Nachsehen',
    no: 'Nein',
    reminders: 'deine Erinnerungen',
    tasks: 'deine Aufgaben',
    // The time stands in brackets, apart from the grammar, so a phrase like “heute” or “nächste
    // Woche” fits without being inflected. The Spanish, French, Italian and Portuguese tables do
    // the same.
    planned: (when) => `Geplant (${when}):`,
    noPlans: (when, names) => `Nichts geplant (${when}), laut ${names}.`,
    // The names follow a colon here, so they need no case ending or article to suit the sentence.
    unsurePlans: (when, names) =>
      `Ob etwas geplant ist (${when}), weiß ich nicht sicher, denn nicht alles war lesbar. Nichts gefunden habe ich bei: ${names}.`,
    everywhere: (when) => `Aus deinen verbundenen Diensten (${when}):`,
    nothing: (when, names) => `Nichts (${when}) bei ${names}.`,
    more: (name, count) => `Bei ${name} gibt es mehr, das sind ${count} davon.`,
    // Has to read well with what `relative('de')` returns, both “vor 5 Minuten” and “gestern”.
    away: (name, ago) => `${name} ist nicht erreichbar. Das ist der Stand von ${ago}.`,
    awaySection: (ago) => ` — nicht erreichbar, Stand: ${ago}`,
    mailUnseen: 'Ich habe nicht in deine Mails gesehen.',
    notRead: 'Nicht gelesen:',
    notAllowed: 'du hast es nicht erlaubt.',
    readingOff: 'das Lesen ist dort ausgeschaltet.',
    troubles: {
      bg_sync_denied: 'das Lesen im Hintergrund ist dort ausgeschaltet.',
      provider_rate_limited: 'der Dienst ist überlastet. Versuch es gleich noch einmal.',
      token_invalid: 'die Anmeldung ist abgelaufen. Verbinde es in den Einstellungen neu.',
      scope_missing: 'dort fehlt eine Erlaubnis. Füge sie in den Einstellungen hinzu.',
      other: 'gerade kam keine Antwort.',
    },
    noSubject: 'Ohne Betreff',
    unread: 'ungelesen',
    files: (count) => `${count} ${count === 1 ? 'Datei' : 'Dateien'}`,
    attached: (names) => `Angehängt: ${names}`,
    // The adjective changes with the words before it: “5 ungelesene Mails”, but “Die letzten 5
    // ungelesenen Mails”. The extra “n” therefore hangs on the same test as “Die letzten”, and the
    // two must be changed together. The noun is tested for exactly 1, so zero gives the plural
    // “Keine Mails”, where English has the singular.
    amount: (count, { isUnread, from, about, isCut }) =>
      [
        isCut && count > 1 ? `Die letzten ${count}` : String(count || 'Keine'),
        `${isUnread ? `ungelesene${isCut && count > 1 ? 'n' : ''} ` : ''}${count === 1 ? 'Mail' : 'Mails'}`,
        from && `von ${from}`,
        about && `über ${about}`,
      ]
        .filter(Boolean)
        .join(' '),
    // The blank before the noun is part of each choice, so the template has none of its own there.
    countUnread: (count) => `Du hast ${count || 'keine'} ungelesene${count === 1 ? ' Mail' : ' Mails'}.`,
    lastOne: 'Das war die letzte davon.',
    listEnds: (count) => `Diese Liste hat nur ${count} ${count === 1 ? 'Mail' : 'Mails'}.`,
    gmailAway: (ago) => `Gmail ist nicht erreichbar. Das ist der Stand von ${ago}.`,
    send: 'Diese Mail senden?',
    sendAnswer: (subject) => `Diese Antwort auf „${subject || 'eine Mail ohne Betreff'}“ senden?`,
    ...{ to: 'An', cc: 'Cc', bcc: 'Bcc', from: 'Von', subject: 'Betreff', text: 'Text' },
    sendIt: 'Senden',
    dontSend: 'Nicht senden',
    always: (address) => `${address} immer erlauben`,
    ranOut: 'Die Frage ist abgelaufen, es wurde nichts gesendet. Frag mich noch einmal, wenn du es noch willst.',
    notSent: 'Nicht gesendet.',
    sent: (who) => `Gesendet an ${who}.`,
    sentText: (who) => `Gesendet an ${who}:`,
    // As in English, an empty name switches to asking for the recipient. The address question is a
    // sentence of its own, so the name needs no ending.
    noAddress: (who) => (who ? `Ich habe keine Adresse von ${who}. Wie lautet sie?` : 'An wen soll die Mail gehen?'),
    soFar: 'Das wird darin stehen:',
    whatText: (who) => `Was soll in der Mail an ${who} stehen?`,
    whichAddress: (who) => `Welche Adresse von ${who} meinst du?`,
    noMail: (words) =>
      words
        ? `Ich finde in Gmail zu „${words}“ keine Mail zum Beantworten.`
        : 'Ich finde in Gmail keine Mail zum Beantworten.',
    unknownOutcome:
      'Ich weiß nicht, ob die Mail hinausgegangen ist. Sieh in Gmail unter „Gesendet“ nach, bevor du es noch einmal versuchst.',
    journal: {
      head: 'Zuletzt gelesen:',
      none: 'Aus deinen Diensten wurde noch nichts gelesen.',
      away: 'Der Server konnte gerade nicht sagen, was gelesen wurde. Versuch es gleich noch einmal.',
      newest: (shown, all) => `(die neuesten ${shown} von ${all})`,
      ...{ read: 'gelesen', done: 'geändert', refused: 'abgelehnt' },
      // The hyphenated form is the same for any number, “insgesamt 1-mal” and “insgesamt 3-mal”,
      // so no plural is chosen.
      times: (count) => `insgesamt ${count}-mal`,
    },
    auto: {
      // The places come first in this sentence, but the parameters keep the English order. The
      // shared type compares parameter types and not names, so a swap would go unnoticed.
      notWritten: (who, places) =>
        `Bei ${places} finde ich keine Unterhaltung mit ${who}. Ich antworte nur Leuten, die dir dort geschrieben haben.`,
      silent: (place) =>
        `${place} hat gerade nicht geantwortet, darum ist nichts eingerichtet. Versuch es gleich noch einmal.`,
      mayNot: (place) => `Von selbst kann ich nicht antworten: Für ${place} ist der Abgleich im Hintergrund aus.`,
      which: 'Wen meinst du?',
      nowhere: 'Es ist noch nichts verbunden, wo ich für dich antworten könnte.',
      whom: 'Wem soll ich antworten? Ich tue das nur bei Menschen, die du nennst, einem nach dem anderen.',
      what: (who) => `Was soll in der Antwort an ${who} stehen?`,
      notSet: (who) => `Nicht eingerichtet: ${who} bekommt von mir keine Antwort.`,
      ask: (who, place) => `${who} ab jetzt auf ${place} für dich antworten?`,
      only: (words) => `**Nur wenn darin steht:** ${words}`,
      ends: (when) => `**Endet:** ${when || 'wenn du es sagst'}`,
      // Takes no argument, though the English entry has `often`. TypeScript accepts a function
      // with fewer parameters, so callers pass the limit in any case and it is ignored here. The
      // German text speaks only of “nicht ständig” and gives no figure. The other translations do
      // likewise.
      rule: () =>
        'Bei einer neuen Nachricht geht das ohne weitere Frage hinaus, aber nicht ständig, und nicht, wenn du selbst geantwortet hast. Du erfährst es jedes Mal.',
      yes: 'Für mich antworten',
      title: (who) => `Automatische Antwort an ${who}`,
      done: (who) => `Erledigt: Ab jetzt antworte ich ${who}, auch wenn Vexora geschlossen ist.`,
      // The quoted request is German as well, so ending the automatic answer must work from this
      // wording and not only from the English one.
      toEnd: (who) => `Mit „Stopp die automatische Antwort an ${who}“ endet das.`,
    },
  },
  es: {
    isEnglish: false,
    ago: relative('es'),
    nothingThere: {
      messages: 'Aún no hay nada conectado donde te escriban. Conecta Gmail, por ejemplo, y pregúntame otra vez.',
      plans:
        'Aún no hay nada conectado que conozca tus planes. Conecta Google Calendar, por ejemplo, y pregúntame otra vez.',
      figures: 'Aún no hay nada conectado que mida algo. Conecta Instagram, por ejemplo, y pregúntame otra vez.',
    },
    mayLook: (names) => `¿Miro en ${names}?`,
    look: 'Mirar',
    no: 'No',
    reminders: 'tus recordatorios',
    tasks: 'tus tareas',
    planned: (when) => `Planes (${when}):`,
    noPlans: (when, names) => `No hay nada planeado (${when}), según ${names}.`,
    // Gives the reason in the same sentence, that not everything could be read, and so keeps the
    // result apart from the firm “no hay nada” of `noPlans`.
    unsurePlans: (when, names) =>
      `No sé si hay algo planeado (${when}), porque no se pudo leer todo. No encontré nada en ${names}.`,
    everywhere: (when) => `En tus servicios conectados (${when}):`,
    nothing: (when, names) => `Nada (${when}) en ${names}.`,
    more: (name, count) => `${name} tiene más: estos son ${count}.`,
    away: (name, ago) => `No se puede acceder a ${name}. Esto es de ${ago}.`,
    // Keeps the leading blank and leaves off the full stop, like the English one, since it
    // continues a heading.
    awaySection: (ago) => ` — sin acceso, esto es de ${ago}`,
    mailUnseen: 'No he mirado tus correos.',
    notRead: 'Sin leer:',
    notAllowed: 'no lo has permitido.',
    readingOff: 'la lectura está desactivada.',
    troubles: {
      bg_sync_denied: 'la lectura en segundo plano está desactivada.',
      provider_rate_limited: 'el servicio está ocupado. Inténtalo en un momento.',
      token_invalid: 'la sesión ha caducado. Conéctalo de nuevo en los ajustes.',
      scope_missing: 'falta un permiso. Añádelo en los ajustes.',
      other: 'ahora no ha respondido.',
    },
    noSubject: 'Sin asunto',
    unread: 'sin leer',
    files: (count) => `${count} ${count === 1 ? 'archivo' : 'archivos'}`,
    attached: (names) => `Adjunto: ${names}`,
    // “Sin leer” follows the noun and is the same for one or many, so it is a part of its own
    // without a number test. Three unread mails from Ana give “3 correos sin leer de Ana”. The
    // noun is plural only above 1, which gives zero the singular that “Ningún” needs: “Ningún
    // correo”.
    amount: (count, { isUnread, from, about, isCut }) =>
      [
        isCut && count > 1 ? `Los últimos ${count}` : String(count || 'Ningún'),
        count > 1 ? 'correos' : 'correo',
        isUnread && 'sin leer',
        from && `de ${from}`,
        about && `sobre ${about}`,
      ]
        .filter(Boolean)
        .join(' '),
    // Zero needs its own sentence, because Spanish negates the verb: “No tienes…”. Replacing the
    // number with a word, as English does, would not be enough.
    countUnread: (count) =>
      count ? `Tienes ${count} ${count === 1 ? 'correo' : 'correos'} sin leer.` : 'No tienes correos sin leer.',
    lastOne: 'Era el último.',
    // Here zero does take the plural, “0 correos”, as the test is for exactly 1 and the figure
    // itself is printed.
    listEnds: (count) => `Esa lista solo tiene ${count} ${count === 1 ? 'correo' : 'correos'}.`,
    gmailAway: (ago) => `No se puede acceder a Gmail. Esto es de ${ago}.`,
    send: '¿Envío este correo?',
    sendAnswer: (subject) => `¿Envío esta respuesta a «${subject || 'un correo sin asunto'}»?`,
    ...{ to: 'Para', cc: 'Cc', bcc: 'Cco', from: 'De', subject: 'Asunto', text: 'Texto' },
    sendIt: 'Enviar',
    dontSend: 'No enviar',
    always: (address) => `Permitir siempre ${address}`,
    ranOut: 'La pregunta ha caducado y no se ha enviado nada. Pídemelo otra vez si aún lo quieres.',
    notSent: 'No se ha enviado.',
    sent: (who) => `Enviado a ${who}.`,
    sentText: (who) => `Enviado a ${who}:`,
    noAddress: (who) => (who ? `No tengo la dirección de ${who}. ¿Cuál es?` : '¿A quién va el correo?'),
    soFar: 'Esto es lo que dirá:',
    whatText: (who) => `¿Qué debe decir el correo a ${who}?`,
    whichAddress: (who) => `¿Qué dirección de ${who}?`,
    noMail: (words) =>
      words
        ? `No encuentro en Gmail ningún correo de «${words}» que responder.`
        : 'No encuentro en Gmail ningún correo que responder.',
    unknownOutcome: 'No sé si el correo ha salido. Mira en Enviados de Gmail antes de intentarlo otra vez.',
    journal: {
      head: 'Lo último que se ha leído:',
      none: 'Todavía no se ha leído nada de tus servicios.',
      away: 'El servidor no ha podido decir qué se ha leído. Inténtalo en un momento.',
      // The number on display stands between the article and the noun phrase: 20 and 134 give
      // “(los 20 más recientes de 134)”.
      newest: (shown, all) => `(los ${shown} más recientes de ${all})`,
      ...{ read: 'leído', done: 'cambiado', refused: 'rechazado' },
      times: (count) => `${count} veces en total`,
    },
    auto: {
      notWritten: (who, places) =>
        `No encuentro ninguna conversación con ${who} en ${places}. Solo respondo a quien te ha escrito allí.`,
      silent: (place) => `${place} no ha respondido ahora, así que no hay nada configurado. Inténtalo en un momento.`,
      mayNot: (place) =>
        `No puedo responder por mi cuenta: la sincronización en segundo plano está desactivada para ${place}.`,
      which: '¿A quién te refieres?',
      nowhere: 'Aún no hay nada conectado donde pueda responder por ti.',
      whom: '¿A quién respondo? Solo lo hago con personas que nombres, de una en una.',
      what: (who) => `¿Qué debe decir la respuesta a ${who}?`,
      notSet: (who) => `No activado: ${who} no recibe respuesta mía.`,
      ask: (who, place) => `¿Respondo a ${who} en ${place} por ti desde ahora?`,
      only: (words) => `**Solo cuando diga:** ${words}`,
      ends: (when) => `**Termina:** ${when || 'cuando lo digas'}`,
      rule: () =>
        'Cuando escriba, esto sale sin más preguntas, pero no una y otra vez, ni si ya has respondido tú. Te aviso cada vez.',
      yes: 'Responder por mí',
      title: (who) => `Respuesta automática a ${who}`,
      done: (who) => `Hecho: desde ahora respondo a ${who}, también con Vexora cerrado.`,
      toEnd: (who) => `Di «para la respuesta automática a ${who}» para terminar.`,
    },
  },
  fr: {
    isEnglish: false,
    ago: relative('fr'),
    nothingThere: {
      messages: "Rien n'est encore connecté où l'on t'écrit. Connecte Gmail, par exemple, puis redemande-le-moi.",
      plans:
        "Rien n'est encore connecté qui connaisse tes projets. Connecte Google Calendar, par exemple, puis redemande-le-moi.",
      figures:
        "Rien n'est encore connecté qui mesure quelque chose. Connecte Instagram, par exemple, puis redemande-le-moi.",
    },
    mayLook: (names) => `Est-ce que je regarde dans ${names} ?`,
    look: 'Regarder',
    no: 'Non',
    reminders: 'tes rappels',
    tasks: 'tes tâches',
    planned: (when) => `Prévu (${when}) :`,
    noPlans: (when, names) => `Rien de prévu (${when}), d'après ${names}.`,
    unsurePlans: (when, names) =>
      `Je ne sais pas si quelque chose est prévu (${when}), car tout n'a pas pu être lu. Je n'ai rien trouvé dans ${names}.`,
    everywhere: (when) => `Dans tes services connectés (${when}) :`,
    nothing: (when, names) => `Rien (${when}) sur ${names}.`,
    more: (name, count) => `${name} en a d'autres : en voici ${count}.`,
    // The colon before the time is needed. The formatter returns phrases such as “il y a 5
    // minutes”, which cannot follow a bare “de”. The same holds for `awaySection` and `gmailAway`.
    away: (name, ago) => `${name} n'est pas joignable. Cela date de : ${ago}.`,
    awaySection: (ago) => ` — pas joignable, cela date de : ${ago}`,
    mailUnseen: "Je n'ai pas regardé tes e-mails.",
    notRead: 'Pas lu :',
    notAllowed: "tu ne l'as pas permis.",
    readingOff: 'la lecture y est désactivée.',
    troubles: {
      bg_sync_denied: 'la lecture en arrière-plan y est désactivée.',
      provider_rate_limited: 'le service est occupé. Réessaie dans un instant.',
      token_invalid: 'la session a expiré. Reconnecte-le dans les réglages.',
      scope_missing: 'il manque une autorisation. Ajoute-la dans les réglages.',
      other: 'pas de réponse pour le moment.',
    },
    noSubject: 'Sans objet',
    unread: 'non lu',
    files: (count) => `${count} ${count === 1 ? 'fichier' : 'fichiers'}`,
    attached: (names) => `Pièces jointes : ${names}`,
    // The number goes between article and adjective, “Les 5 derniers e-mails”, so the whole
    // opening is one part. Noun and “non lu” each take their plural above 1, by the same test: “2
    // e-mails non lus”, “1 e-mail non lu”, and for zero “Aucun e-mail non lu”.
    amount: (count, { isUnread, from, about, isCut }) =>
      [
        isCut && count > 1 ? `Les ${count} derniers` : String(count || 'Aucun'),
        count > 1 ? 'e-mails' : 'e-mail',
        isUnread && (count > 1 ? 'non lus' : 'non lu'),
        from && `de ${from}`,
        about && `sur ${about}`,
      ]
        .filter(Boolean)
        .join(' '),
    // Noun and adjective change together, so they are chosen as one phrase. Zero has its own
    // sentence, as the negation wraps the verb.
    countUnread: (count) =>
      count ? `Tu as ${count} ${count === 1 ? 'e-mail non lu' : 'e-mails non lus'}.` : "Tu n'as aucun e-mail non lu.",
    lastOne: "C'était le dernier.",
    listEnds: (count) => `Cette liste n'a que ${count} ${count === 1 ? 'e-mail' : 'e-mails'}.`,
    gmailAway: (ago) => `Gmail n'est pas joignable. Cela date de : ${ago}.`,
    send: 'Envoyer cet e-mail ?',
    sendAnswer: (subject) => `Envoyer cette réponse à « ${subject || 'un e-mail sans objet'} » ?`,
    ...{ to: 'À', cc: 'Cc', bcc: 'Cci', from: 'De', subject: 'Objet', text: 'Texte' },
    sendIt: 'Envoyer',
    dontSend: 'Ne pas envoyer',
    always: (address) => `Toujours permettre ${address}`,
    ranOut: "La question a expiré et rien n'a été envoyé. Redemande-le-moi si tu le veux encore.",
    notSent: 'Pas envoyé.',
    sent: (who) => `Envoyé à ${who}.`,
    sentText: (who) => `Envoyé à ${who} :`,
    // The second question is in double quotes because it contains a straight apostrophe, which
    // would end a single-quoted string. Much of the French text depends on this.
    noAddress: (who) => (who ? `Je n'ai pas l'adresse de ${who}. Quelle est-elle ?` : "À qui va l'e-mail ?"),
    soFar: 'Voici ce qu’il dira :',
    whatText: (who) => `Que doit dire l'e-mail à ${who} ?`,
    whichAddress: (who) => `Quelle adresse de ${who} ?`,
    noMail: (words) =>
      words
        ? `Je ne trouve dans Gmail aucun e-mail pour « ${words} » auquel répondre.`
        : 'Je ne trouve dans Gmail aucun e-mail auquel répondre.',
    unknownOutcome:
      "Je ne sais pas si l'e-mail est parti. Regarde dans les messages envoyés de Gmail avant de réessayer.",
    journal: {
      head: 'Ce qui a été lu récemment :',
      none: "Rien n'a encore été lu dans tes services.",
      away: "Le serveur n'a pas pu dire ce qui a été lu. Réessaie dans un instant.",
      newest: (shown, all) => `(les ${shown} plus récents sur ${all})`,
      ...{ read: 'lu', done: 'modifié', refused: 'refusé' },
      times: (count) => `${count} fois en tout`,
    },
    auto: {
      notWritten: (who, places) =>
        `Je ne trouve aucune conversation avec ${who} sur ${places}. Je ne réponds qu'à ceux qui t'y ont écrit.`,
      silent: (place) => `${place} n'a pas répondu : rien n'est mis en place. Réessaie dans un instant.`,
      mayNot: (place) =>
        `Je ne peux pas répondre de moi-même : la synchronisation en arrière-plan est désactivée pour ${place}.`,
      which: 'De qui parles-tu ?',
      nowhere: "Rien n'est encore connecté où je pourrais répondre pour toi.",
      whom: 'À qui dois-je répondre ? Je ne le fais que pour les personnes que tu nommes, une à la fois.',
      what: (who) => `Que doit dire la réponse à ${who} ?`,
      notSet: (who) => `Pas activé : ${who} ne reçoit pas de réponse de moi.`,
      ask: (who, place) => `Répondre désormais à ${who} sur ${place} à ta place ?`,
      only: (words) => `**Seulement si le message dit :** ${words}`,
      ends: (when) => `**Fin :** ${when || 'quand tu le diras'}`,
      // Ignores the limit that callers pass and promises only that answers do not go out “sans
      // cesse”. A text that names the figure would have to declare the parameter.
      rule: () =>
        'Quand un message arrive, cela part sans autre question, mais pas sans cesse, ni si tu as déjà répondu. Je te préviens chaque fois.',
      yes: 'Répondre pour moi',
      title: (who) => `Réponse automatique à ${who}`,
      done: (who) => `C'est fait : désormais je réponds à ${who}, même quand Vexora est fermé.`,
      toEnd: (who) => `Dis « arrête la réponse automatique à ${who} » pour y mettre fin.`,
    },
  },
  it: {
    isEnglish: false,
    ago: relative('it'),
    nothingThere: {
      messages: 'Non è ancora collegato nulla dove ti scrivono. Collega per esempio Gmail e chiedimelo di nuovo.',
      plans:
        'Non è ancora collegato nulla che conosca i tuoi impegni. Collega per esempio Google Calendar e chiedimelo di nuovo.',
      figures: 'Non è ancora collegato nulla che misuri qualcosa. Collega per esempio Instagram e chiedimelo di nuovo.',
    },
    mayLook: (names) => `Guardo in ${names}?`,
    look: 'Guarda',
    no: 'No',
    reminders: 'i tuoi promemoria',
    tasks: 'le tue attività',
    planned: (when) => `In programma (${when}):`,
    noPlans: (when, names) => `Nulla in programma (${when}), secondo ${names}.`,
    unsurePlans: (when, names) =>
      `Non so se c’è qualcosa in programma (${when}), perché non si è potuto leggere tutto. Non ho trovato nulla in ${names}.`,
    everywhere: (when) => `Nei tuoi servizi collegati (${when}):`,
    nothing: (when, names) => `Nulla (${when}) su ${names}.`,
    more: (name, count) => `${name} ne ha altri: questi sono ${count}.`,
    // Reads on from “risale a”, which suits both forms of the time: “risale a 5 minuti fa” and
    // “risale a ieri”.
    away: (name, ago) => `${name} non è raggiungibile. Questo risale a ${ago}.`,
    awaySection: (ago) => ` — non raggiungibile, risale a ${ago}`,
    mailUnseen: 'Non ho guardato le tue e-mail.',
    notRead: 'Non letto:',
    notAllowed: 'non l’hai permesso.',
    readingOff: 'lì la lettura è disattivata.',
    troubles: {
      bg_sync_denied: 'lì la lettura in background è disattivata.',
      provider_rate_limited: 'il servizio è occupato. Riprova tra poco.',
      token_invalid: 'l’accesso è scaduto. Ricollegalo nelle impostazioni.',
      scope_missing: 'manca un permesso. Aggiungilo nelle impostazioni.',
      other: 'ora non ha risposto.',
    },
    noSubject: 'Senza oggetto',
    unread: 'non letta',
    // “File” has the same form in the plural, so the number is the only thing that changes.
    files: (count) => `${count} file`,
    attached: (names) => `Allegati: ${names}`,
    // “E-mail” does not change with the number and is a fixed part; only “letta” and “lette” do.
    // It is feminine, hence “Nessuna” and “Le ultime”. Four unread mails from Anna give “4 e-mail
    // non lette di Anna”, and none at all gives “Nessuna e-mail”.
    amount: (count, { isUnread, from, about, isCut }) =>
      [
        isCut && count > 1 ? `Le ultime ${count}` : String(count || 'Nessuna'),
        'e-mail',
        isUnread && (count > 1 ? 'non lette' : 'non letta'),
        from && `di ${from}`,
        about && `su ${about}`,
      ]
        .filter(Boolean)
        .join(' '),
    // Only the adjective is chosen by number: “Hai 1 e-mail non letta.”, “Hai 4 e-mail non lette.”
    // Zero gets a negated sentence.
    countUnread: (count) =>
      count ? `Hai ${count} e-mail non ${count === 1 ? 'letta' : 'lette'}.` : 'Non hai e-mail non lette.',
    lastOne: 'Era l’ultima.',
    listEnds: (count) => `Quell’elenco ha solo ${count} e-mail.`,
    gmailAway: (ago) => `Gmail non è raggiungibile. Questo risale a ${ago}.`,
    send: 'Inviare questa e-mail?',
    // The apostrophe in the replacement text is the curved one. A straight one would close the
    // single-quoted string.
    sendAnswer: (subject) => `Inviare questa risposta a «${subject || 'un’e-mail senza oggetto'}»?`,
    ...{ to: 'A', cc: 'Cc', bcc: 'Ccn', from: 'Da', subject: 'Oggetto', text: 'Testo' },
    sendIt: 'Invia',
    dontSend: 'Non inviare',
    always: (address) => `Consenti sempre ${address}`,
    ranOut: 'La domanda è scaduta e non è stato inviato nulla. Chiedimelo di nuovo se lo vuoi ancora.',
    notSent: 'Non inviata.',
    sent: (who) => `Inviata a ${who}.`,
    sentText: (who) => `Inviata a ${who}:`,
    noAddress: (who) => (who ? `Non ho l’indirizzo di ${who}. Qual è?` : 'A chi va l’e-mail?'),
    soFar: 'Ecco che cosa dirà:',
    whatText: (who) => `Che cosa deve dire l’e-mail a ${who}?`,
    whichAddress: (who) => `Quale indirizzo di ${who}?`,
    noMail: (words) =>
      words
        ? `Non trovo in Gmail nessuna e-mail per «${words}» a cui rispondere.`
        : 'Non trovo in Gmail nessuna e-mail a cui rispondere.',
    unknownOutcome: 'Non so se l’e-mail è partita. Guarda nella posta inviata di Gmail prima di riprovare.',
    journal: {
      head: 'Letto di recente:',
      none: 'Dai tuoi servizi non è ancora stato letto nulla.',
      away: 'Il server non ha potuto dire che cosa è stato letto. Riprova tra poco.',
      newest: (shown, all) => `(i ${shown} più recenti di ${all})`,
      ...{ read: 'letto', done: 'modificato', refused: 'rifiutato' },
      times: (count) => `${count} volte in tutto`,
    },
    auto: {
      notWritten: (who, places) =>
        `Non trovo nessuna conversazione con ${who} su ${places}. Rispondo solo a chi ti ha scritto lì.`,
      silent: (place) => `${place} non ha risposto, quindi non è impostato nulla. Riprova tra poco.`,
      mayNot: (place) => `Non posso rispondere da solo: la sincronizzazione in background è disattivata per ${place}.`,
      which: 'Chi intendi?',
      nowhere: 'Non è ancora collegato nulla dove io possa rispondere per te.',
      whom: 'A chi devo rispondere? Lo faccio solo con le persone che nomini, una alla volta.',
      what: (who) => `Che cosa deve dire la risposta a ${who}?`,
      notSet: (who) => `Non attivato: ${who} non riceve risposte da me.`,
      ask: (who, place) => `Rispondere d’ora in poi a ${who} su ${place} per te?`,
      only: (words) => `**Solo quando dice:** ${words}`,
      ends: (when) => `**Finisce:** ${when || 'quando lo dici tu'}`,
      rule: () =>
        'Quando scrive, questo parte senza altre domande, ma non di continuo, e non se hai già risposto tu. Te lo dico ogni volta.',
      yes: 'Rispondi per me',
      title: (who) => `Risposta automatica a ${who}`,
      // Speaks to the user in the first person, as already in force, so it must not be shown while
      // the question is still open.
      done: (who) => `Fatto: d’ora in poi rispondo a ${who}, anche quando Vexora è chiuso.`,
      toEnd: (who) => `Di’ «ferma la risposta automatica a ${who}» per finire.`,
    },
  },
  pt: {
    isEnglish: false,
    ago: relative('pt'),
    nothingThere: {
      messages:
        'Ainda não há nada conectado onde escrevam para você. Conecte o Gmail, por exemplo, e pergunte de novo.',
      plans:
        'Ainda não há nada conectado que conheça os seus planos. Conecte o Google Calendar, por exemplo, e pergunte de novo.',
      figures: 'Ainda não há nada conectado que meça algo. Conecte o Instagram, por exemplo, e pergunte de novo.',
    },
    mayLook: (names) => `Posso olhar em ${names}?`,
    look: 'Olhar',
    no: 'Não',
    reminders: 'os seus lembretes',
    tasks: 'as suas tarefas',
    planned: (when) => `Planejado (${when}):`,
    noPlans: (when, names) => `Nada planejado (${when}), segundo ${names}.`,
    unsurePlans: (when, names) =>
      `Não sei se há algo planejado (${when}), porque nem tudo pôde ser lido. Não encontrei nada em ${names}.`,
    everywhere: (when) => `Nos seus serviços conectados (${when}):`,
    nothing: (when, names) => `Nada (${when}) em ${names}.`,
    more: (name, count) => `${name} tem mais: estes são ${count}.`,
    // The name stands without an article, as its gender is not known here. `gmailAway` can say “O
    // Gmail” because its name is fixed.
    away: (name, ago) => `${name} não está acessível. Isto é de ${ago}.`,
    awaySection: (ago) => ` — sem acesso, isto é de ${ago}`,
    mailUnseen: 'Não olhei os seus e-mails.',
    notRead: 'Não lido:',
    notAllowed: 'você não permitiu.',
    readingOff: 'a leitura está desativada lá.',
    troubles: {
      bg_sync_denied: 'a leitura em segundo plano está desativada lá.',
      provider_rate_limited: 'o serviço está ocupado. Tente daqui a pouco.',
      token_invalid: 'o acesso expirou. Conecte de novo nas configurações.',
      scope_missing: 'falta uma permissão. Adicione nas configurações.',
      other: 'não respondeu agora.',
    },
    noSubject: 'Sem assunto',
    unread: 'não lido',
    files: (count) => `${count} ${count === 1 ? 'arquivo' : 'arquivos'}`,
    attached: (names) => `Anexos: ${names}`,
    // Number decides three words by the same test, above 1: “Os últimos 5 e-mails não lidos”.
    // Below that they are singular, so zero reads “Nenhum e-mail não lido”.
    amount: (count, { isUnread, from, about, isCut }) =>
      [
        isCut && count > 1 ? `Os últimos ${count}` : String(count || 'Nenhum'),
        count > 1 ? 'e-mails' : 'e-mail',
        isUnread && (count > 1 ? 'não lidos' : 'não lido'),
        from && `de ${from}`,
        about && `sobre ${about}`,
      ]
        .filter(Boolean)
        .join(' '),
    // Noun and adjective are picked as a pair: “1 e-mail não lido”, “3 e-mails não lidos”. Zero
    // leaves the figure out and negates the verb.
    countUnread: (count) =>
      count
        ? `Você tem ${count} ${count === 1 ? 'e-mail não lido' : 'e-mails não lidos'}.`
        : 'Você não tem e-mails não lidos.',
    lastOne: 'Esse era o último.',
    listEnds: (count) => `Essa lista só tem ${count} ${count === 1 ? 'e-mail' : 'e-mails'}.`,
    gmailAway: (ago) => `O Gmail não está acessível. Isto é de ${ago}.`,
    send: 'Enviar este e-mail?',
    sendAnswer: (subject) => `Enviar esta resposta a “${subject || 'um e-mail sem assunto'}”?`,
    ...{ to: 'Para', cc: 'Cc', bcc: 'Cco', from: 'De', subject: 'Assunto', text: 'Texto' },
    sendIt: 'Enviar',
    dontSend: 'Não enviar',
    always: (address) => `Sempre permitir ${address}`,
    ranOut: 'A pergunta expirou e nada foi enviado. Peça de novo se ainda quiser.',
    notSent: 'Não enviado.',
    sent: (who) => `Enviado para ${who}.`,
    sentText: (who) => `Enviado para ${who}:`,
    noAddress: (who) => (who ? `Não tenho o endereço de ${who}. Qual é?` : 'Para quem vai o e-mail?'),
    soFar: 'Isto é o que ele vai dizer:',
    whatText: (who) => `O que o e-mail para ${who} deve dizer?`,
    whichAddress: (who) => `Qual endereço de ${who}?`,
    // The searched words stand in the middle of the sentence, so the version without them is
    // written out in full and not made by cutting.
    noMail: (words) =>
      words
        ? `Não encontro no Gmail nenhum e-mail para “${words}” a responder.`
        : 'Não encontro no Gmail nenhum e-mail a responder.',
    unknownOutcome: 'Não sei se o e-mail saiu. Olhe em Enviados no Gmail antes de tentar de novo.',
    journal: {
      head: 'Lido recentemente:',
      none: 'Ainda não foi lido nada dos seus serviços.',
      away: 'O servidor não conseguiu dizer o que foi lido. Tente daqui a pouco.',
      newest: (shown, all) => `(os ${shown} mais recentes de ${all})`,
      ...{ read: 'lido', done: 'alterado', refused: 'recusado' },
      times: (count) => `${count} vezes ao todo`,
    },
    auto: {
      notWritten: (who, places) =>
        `Não encontro nenhuma conversa com ${who} em ${places}. Só respondo a quem já escreveu para você lá.`,
      silent: (place) => `${place} não respondeu agora, então nada foi configurado. Tente daqui a pouco.`,
      mayNot: (place) => `Não posso responder sozinho: a sincronização em segundo plano está desativada para ${place}.`,
      which: 'Quem você quer dizer?',
      nowhere: 'Ainda não há nada conectado onde eu possa responder por você.',
      whom: 'A quem devo responder? Só faço isso com pessoas que você nomear, uma de cada vez.',
      what: (who) => `O que a resposta a ${who} deve dizer?`,
      notSet: (who) => `Não ativado: ${who} não recebe resposta minha.`,
      ask: (who, place) => `Responder a ${who} em ${place} por você a partir de agora?`,
      only: (words) => `**Só quando disser:** ${words}`,
      ends: (when) => `**Termina:** ${when || 'quando você disser'}`,
      rule: () =>
        'Quando escreverem, isto sai sem outra pergunta, mas não sem parar, nem se você já respondeu. Eu aviso todas as vezes.',
      yes: 'Responder por mim',
      title: (who) => `Resposta automática a ${who}`,
      done: (who) => `Feito: a partir de agora respondo a ${who}, também com o Vexora fechado.`,
      toEnd: (who) => `Diga “pare a resposta automática a ${who}” para encerrar.`,
    },
  },
  zh: {
    isEnglish: false,
    ago: relative('zh'),
    nothingThere: {
      messages: '还没有连接别人给你写信的服务。例如先连接 Gmail，然后再问我。',
      plans: '还没有连接知道你日程的服务。例如先连接 Google Calendar，然后再问我。',
      figures: '还没有连接有统计数据的服务。例如先连接 Instagram，然后再问我。',
    },
    mayLook: (names) => `要我查看${names}吗？`,
    look: '查看',
    no: '不用',
    reminders: '你的提醒',
    tasks: '你的任务',
    // The time opens the sentence without brackets, since Chinese words do not change their form.
    // The text in `when` should be Chinese, or it will stand out right at the start.
    planned: (when) => `${when}的安排：`,
    noPlans: (when, names) => `${when}没有安排（来自${names}）。`,
    unsurePlans: (when, names) => `无法确定${when}有没有安排，因为有些内容没能读取。在${names}中没有找到。`,
    everywhere: (when) => `你连接的服务中，${when}：`,
    // Names come before the time in this sentence, while the parameters stay in the shared order,
    // time first. Both are strings, so only care keeps them apart.
    nothing: (when, names) => `${names}${when}没有内容。`,
    more: (name, count) => `${name}还有更多，这里是其中 ${count} 项。`,
    away: (name, ago) => `无法访问${name}。以下是${ago}的内容。`,
    // No leading blank here, unlike in the other languages, as the Chinese dash joins on directly.
    awaySection: (ago) => `——无法访问，这是${ago}的内容`,
    mailUnseen: '我没有查看你的邮件。',
    notRead: '没有读取：',
    notAllowed: '你没有允许。',
    readingOff: '那里的读取已关闭。',
    troubles: {
      bg_sync_denied: '那里的后台读取已关闭。',
      provider_rate_limited: '服务繁忙，请稍后再试。',
      token_invalid: '登录已过期，请在设置中重新连接。',
      scope_missing: '缺少一项权限，请在设置中添加。',
      other: '现在没有回应。',
    },
    noSubject: '无主题',
    unread: '未读',
    files: (count) => `${count} 个文件`,
    attached: (names) => `附件：${names}`,
    // One template and not a filtered list, because the parts are joined without blanks; a part
    // that does not apply is an empty string. The qualifiers stand before the noun: five unread
    // mails from Anna in a cut list give “最近 5 封来自Anna的未读邮件”. For zero the measure word goes too,
    // as it needs a number: “没有来自Anna的邮件”.
    amount: (count, { isUnread, from, about, isCut }) =>
      `${isCut && count > 1 ? '最近 ' : ''}${count || '没有'}${count ? ' 封' : ''}${from ? `来自${from}的` : ''}${about ? `关于${about}的` : ''}${isUnread ? '未读' : ''}邮件`,
    // The noun has no plural form, so zero is the only case told apart.
    countUnread: (count) => (count ? `你有 ${count} 封未读邮件。` : '你没有未读邮件。'),
    lastOne: '那是最后一封。',
    listEnds: (count) => `那个列表只有 ${count} 封邮件。`,
    gmailAway: (ago) => `无法访问 Gmail。以下是${ago}的内容。`,
    send: '要发送这封邮件吗？',
    sendAnswer: (subject) => `要发送对“${subject || '一封无主题邮件'}”的回复吗？`,
    ...{ to: '收件人', cc: '抄送', bcc: '密送', from: '发件人', subject: '主题', text: '正文' },
    sendIt: '发送',
    dontSend: '不发送',
    always: (address) => `始终允许 ${address}`,
    ranOut: '询问已过期，没有发送任何内容。如果还需要，请再问我。',
    notSent: '没有发送。',
    sent: (who) => `已发送给${who}。`,
    sentText: (who) => `已发送给${who}：`,
    noAddress: (who) => (who ? `我没有${who}的地址，是什么？` : '邮件要发给谁？'),
    soFar: '内容如下：',
    whatText: (who) => `给${who}的邮件要写什么？`,
    whichAddress: (who) => `你指的是${who}的哪个地址？`,
    noMail: (words) =>
      words ? `在 Gmail 中找不到关于“${words}”可以回复的邮件。` : '在 Gmail 中找不到可以回复的邮件。',
    unknownOutcome: '我无法确定邮件是否已发出。再试之前，请先在 Gmail 的“已发送”中查看。',
    journal: {
      head: '最近读取的内容：',
      none: '还没有从你的服务中读取过任何内容。',
      away: '服务器现在无法说明读取了什么，请稍后再试。',
      // The total comes first in the sentence, but the arguments are still shown, then all. With
      // 20 and 134 it reads “（共 134 条，显示最新 20 条）”.
      newest: (shown, all) => `（共 ${all} 条，显示最新 ${shown} 条）`,
      ...{ read: '已读取', done: '已更改', refused: '已拒绝' },
      times: (count) => `共 ${count} 次`,
    },
    auto: {
      notWritten: (who, places) => `在 ${places} 找不到与${who}的对话。我只回复在那里给你写过消息的人。`,
      silent: (place) => `${place} 现在没有回应，所以没有设置。请稍后再试。`,
      mayNot: (place) => `我不能自动回复：${place} 的后台同步已关闭。`,
      which: '你指的是谁？',
      nowhere: '还没有连接我可以替你回复的服务。',
      whom: '我要回复谁？我只回复你点名的人，一次一个。',
      what: (who) => `给${who}的回复要写什么？`,
      notSet: (who) => `没有设置：我不会回复${who}。`,
      ask: (who, place) => `从现在起替你在 ${place} 上回复${who}吗？`,
      only: (words) => `**仅当内容包含：** ${words}`,
      ends: (when) => `**结束：** ${when || '由你说停止'}`,
      // Takes no argument, so the limit passed by callers does not appear. It promises instead
      // that nothing is sent over and over, that the user's own answer prevents it, and that each
      // one is reported.
      rule: () => '对方来信时会直接发出，不再询问；不会反复发送，你自己已回复时也不会。每次都会告诉你。',
      yes: '替我回复',
      title: (who) => `自动回复${who}`,
      done: (who) => `好了，从现在起我会回复${who}，Vexora 关闭时也会。`,
      // The request in quotation marks is Chinese and runs straight into the name without a blank,
      // so it must be recognised in that form.
      toEnd: (who) => `说“停止自动回复${who}”即可结束。`,
    },
  },
}

/** In the language of what the user has said. */
export const accountRepliesTo = (said: string): AccountReplies => replies[tongueOf(said)] ?? english
