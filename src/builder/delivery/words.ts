/*
 * Supplies the sentences, labels and fragments for reporting on a build, in English and six other
 * languages. A caller passes a chat to deliveryWordsIn, which takes the user's latest language,
 * looks it up in a table and hands back one whole set of words, English where the table has no
 * entry. The caller then picks the fields that fit the outcome and fills in names, paths and
 * counts. Nothing here keeps state or checks what it is given: each function only puts its
 * arguments into a text, so joining lists and choosing the right message stay with the caller.
 */
import type { DeadEnd } from '#builder/dead-ends'
import type { FailCode } from '#builder/job-record'
import type { Chat } from '#core/records'
import { latestTongue } from '#rules/language/languages'

/** What is said of a build that is handed over, or has ended without all of it. Names come as Markdown. */
export interface DeliveryWords {
  /**
   * An empty name is allowed: every language then puts its own words for "your app" in its place,
   * so a caller passes the name as it has it and needs no default.
   */
  asItIs: (name: string) => string
  stayed: (name: string) => string
  /**
   * A short label without a full stop, like ownTab and details, whereas oldOnline is a complete
   * sentence.
   */
  online: string
  /** Where the page opens on this computer alone. */
  ownTab: string
  details: string
  oldOnline: string
  /**
   * The full stop comes from the template in every language, so the fault is passed without one.
   * In fails the fault stands last and gets no stop added.
   */
  faultIn: (path: string, fault: string) => string
  /** It works, and a test of it has failed. */
  testsFail: (detail: string) => string
  /** What a trial has seen. `told` is the same as an English sentence, and `fault` only what went wrong. */
  fails: (told: string, fault: string) => string
  stillFails: string
  /**
   * The flag decides the text in all languages but English, which repeats told. Both arguments
   * must therefore agree, or an English reader is told something else than the others.
   */
  tried: (told: string, isSeen: boolean) => string
  /**
   * Takes the bare phrase. Each language adds its own quotation marks, so quotes passed along
   * would show up twice.
   */
  absent: (phrase: string) => string
  cutShort: (names: string) => string
  /** What a page names and the project lacks. */
  deadEnds: Readonly<Record<DeadEnd['kind'], (ref: string, path: string) => string>>
  /**
   * Continues the deadEnds sentences: the count is of what is left beyond those spelled out one by
   * one, not the total.
   */
  moreMissing: (count: number) => string
  /**
   * Here, as wherever a parameter is called names, the list arrives as one finished string. The
   * separator and any shortening are chosen before the call.
   */
  leftOut: (names: string) => string
  notTaken: (names: string) => string
  /**
   * The templates set the page in Markdown bold themselves, so it is passed without emphasis of
   * its own.
   */
  keep: (page: string) => string
  converted: (language: string) => string
  asListed: string
  fromArchive: string
  /**
   * This one, added and removed are headings with a list behind the colon. They have no text for
   * an empty list, so they make sense only when there is something to name.
   */
  changed: (names: string) => string
  added: (names: string) => string
  removed: (names: string) => string
  unproven: (wishes: string) => string
  look: (issue: string) => string
  notRead: (names: string) => string
  /** Of a bot. */
  commands: (names: string) => string
  /**
   * The file names .env.example and .env are fixed in every translation. The sentence is true only
   * of a project that really has an .env.example, and only the setting names vary.
   */
  settings: (names: string) => string
  /**
   * The count picks singular or plural and is printed as given. It is not compared with names, so
   * the two have to match before the call.
   */
  files: (count: number, names: string) => string
  /**
   * The address ends the text in every language with no full stop after it, so that no punctuation
   * can be taken for a part of the link.
   */
  copy: (address: string) => string
  /**
   * Three reasons for having no page online, of which one is said. The first two name the download
   * as the only copy, while noRoom tells the user to delete an older build to get space again.
   */
  nowhere: { usual: string; tooLarge: string; noRoom: string }
  /**
   * This and unreadable are fragments without a capital or a full stop, made to follow other
   * words. The neighbours checkFailed and allKept are sentences that can stand alone.
   */
  notWritten: string
  unreadable: string
  inFile: (path: string, fault: string) => string
  /**
   * The path is the file that does the loading, and ref is what it asks for and the project lacks.
   * Swapping them still compiles, since both are strings, but blames the wrong file.
   */
  loads: (path: string, ref: string) => string
  checkFailed: string
  allKept: string
  /**
   * The parameter more counts the broken files that names leaves out, so the two must not overlap.
   * At zero the tail about further files disappears.
   */
  untried: (tries: number, names: string, more: number) => string
  /** Why a file is not there. English has its words where the causes are told apart. */
  causes?: Readonly<Record<FailCode, string>>
}

/**
 * Serves as the fallback for any language without an entry in replies, so it has to stay complete.
 * It sets no causes, which is why that field is optional and a reader of it must cope with its
 * absence.
 */
export const english: DeliveryWords = {
  // With the name Shop this gives "Here is your Shop, as it is." and with an empty name "Here is
  // your app, as it is."
  asItIs: (name) => `Here is your ${name || 'app'}, as it is.`,
  stayed: (name) => `Nothing has changed in your ${name || 'app'}.`,
  online: 'Open online',
  ownTab: 'Open in a tab',
  details: 'Details',
  oldOnline: 'The page online still shows the version before, since its server could not be reached.',
  faultIn: (path, fault) => `It still has a fault in ${path}: ${fault}.`,
  testsFail: (detail) => `Some of its tests fail: ${detail}.`,
  // Told is an English sentence already, so it goes out unchanged and the fault is not needed.
  // TypeScript accepts a function that declares fewer parameters than the interface lists.
  fails: (told) => told,
  stillFails: 'It still has a fault.',
  // Whether the trial was seen to work has to be in told already, since the flag is ignored here.
  tried: (told) => told,
  // Ends without a full stop, unlike the translations. Text that is put after it has to bring its
  // own separator.
  absent: (phrase) =>
    `"${phrase}" does not appear anywhere in the project after this update — that part may not have landed`,
  cutShort: (names) => `${names} stayed as before, since only a part of it came back. Ask for the change once more.`,
  deadEnds: {
    // The Record over DeadEnd kinds makes the compiler ask for a sentence for each kind. A new
    // kind therefore has to be added here and in every translation before the code builds.
    link: (ref, path) => `The link to ${ref} on ${path} leads nowhere yet.`,
    picture: (ref, path) => `The picture ${ref} on ${path} is missing.`,
    // For a style sheet the path is the page that suffers from the gap, so the sentence names the
    // visible effect as well as the missing file.
    style: (ref, path) => `The style sheet ${ref} is missing, so ${path} looks plain.`,
  },
  moreMissing: (count) => `${count} more links and pictures are missing.`,
  leftOut: (names) => `Left out, since you had named other files: ${names}.`,
  notTaken: (names) => `Not taken over from your archive: ${names}.`,
  keep: (page) => `To keep it on your computer, unzip the download and open **${page}**.`,
  converted: (language) => `Converted to ${language}, with the same functions and commands.`,
  asListed: 'Built as exactly the files that you had listed.',
  fromArchive: 'Built from the files in your archive.',
  changed: (names) => `Changed: ${names}`,
  added: (names) => `New: ${names}`,
  removed: (names) => `Removed: ${names}`,
  unproven: (wishes) => `Asked for, and not proven by a test: ${wishes}`,
  look: (issue) => `Worth a look: ${issue}`,
  notRead: (names) => `Not looked over, since nothing here reads its language: ${names}`,
  commands: (names) => `Commands: ${names}`,
  settings: (names) =>
    `The settings that it reads stand in .env.example (${names}): copy it to .env and fill in your own values.`,
  // Only a count of exactly 1 takes the singular: 1 gives "1 file: a.html", while 3 gives "3
  // files:" and 0 gives "0 files:", each followed by the names.
  files: (count, names) => `${count} ${count === 1 ? 'file' : 'files'}: ${names}`,
  copy: (address) => `A second copy is here, should the first one be slow: ${address}`,
  nowhere: {
    usual: 'It could not be put online just now, so the download is the only copy.',
    tooLarge: 'It is too large to be put online, so the download is the only copy.',
    noRoom:
      'Your pages online have filled their room, so this one is not there. Delete an older build that you no longer need, and the next one goes online again.',
  },
  notWritten: 'not written yet',
  unreadable: 'it can’t be read',
  inFile: (path, fault) => `In ${path}: ${fault}`,
  loads: (path, ref) => `${path} loads ${ref}, which is not in the project`,
  checkFailed: 'A check has failed.',
  allKept: 'All files are kept.',
  // With 3 tries, the names "a.js, b.js" and 2 more, the list reads "a.js, b.js and 2 more." With
  // 0 more it ends as "a.js, b.js." The full stop stands outside the condition, so it is there in
  // both cases.
  untried: (tries, names, more) =>
    `I used all ${tries} repair tries for this build, so these files are still broken and I left them as they are: ${names}${more > 0 ? ` and ${more} more` : ''}. Say the word and I will try again on them.`,
}

/**
 * Keyed by the language code that latestTongue returns. The key type is a plain string, so a
 * mistyped code compiles and simply is never found. A new language needs each field of
 * DeliveryWords except causes, which the compiler does not ask for. Where causes are given,
 * validation_exhausted and empty_patch deliberately read alike, since for the user both mean a
 * file that is still broken after the repairs.
 */
const replies: Readonly<Record<string, DeliveryWords>> = {
  de: {
    // The name stands behind a colon instead of inside the sentence, so no article or ending has
    // to agree with it. The other translations are built the same way.
    asItIs: (name) => `So, wie es ist: ${name || 'deine App'}.`,
    stayed: (name) => `Nichts geändert: ${name || 'deine App'}.`,
    online: 'Online öffnen',
    ownTab: 'In einem Tab öffnen',
    details: 'Einzelheiten',
    oldOnline: 'Die Seite im Netz zeigt noch den Stand von vorher, weil ihr Server nicht erreichbar war.',
    faultIn: (path, fault) => `In ${path} steckt noch ein Fehler: ${fault}.`,
    testsFail: (detail) => `Einige der Tests schlagen fehl: ${detail}.`,
    // Told is dropped because it is English. An empty fault has a meaning of its own here: it is
    // reported as a page that stays blank, so a caller that has an error text must pass it.
    fails: (_, fault) => (fault ? `Beim Ausprobieren kommt ein Fehler: ${fault}` : 'Beim Ausprobieren bleibt es leer.'),
    stillFails: 'Ein Fehler steckt noch darin.',
    // False does not mean that the trial failed, only that none was possible here. A failure is
    // said through fails.
    tried: (_, isSeen) => (isSeen ? 'Ich habe es ausprobiert, und es läuft.' : 'Hier ließ es sich nicht ausprobieren.'),
    absent: (phrase) => `„${phrase}“ steht nirgends im Projekt. Dieser Teil fehlt vielleicht noch.`,
    cutShort: (names) =>
      `${names} ist wie vorher, weil nur ein Teil davon zurückkam. Sag die Änderung bitte noch einmal.`,
    deadEnds: {
      // The arguments come as ref first and path second, whatever order the sentence of a language
      // puts them in.
      link: (ref, path) => `Der Link zu ${ref} auf ${path} führt noch nirgendwohin.`,
      picture: (ref, path) => `Das Bild ${ref} auf ${path} fehlt.`,
      style: (ref, path) => `Das Stylesheet ${ref} fehlt, darum sieht ${path} noch schlicht aus.`,
    },
    moreMissing: (count) => `${count} weitere Links und Bilder fehlen.`,
    leftOut: (names) => `Weggelassen, weil du andere Dateien genannt hattest: ${names}.`,
    notTaken: (names) => `Nicht aus deinem Archiv übernommen: ${names}.`,
    keep: (page) => `Um es auf deinem Computer zu behalten, entpacke den Download und öffne **${page}**.`,
    converted: (language) => `In ${language} umgeschrieben, mit denselben Funktionen und Befehlen.`,
    asListed: 'Gebaut sind genau die Dateien, die du aufgezählt hattest.',
    fromArchive: 'Gebaut aus den Dateien in deinem Archiv.',
    changed: (names) => `Geändert: ${names}`,
    added: (names) => `Neu: ${names}`,
    removed: (names) => `Gelöscht: ${names}`,
    unproven: (wishes) => `Gewünscht, aber von keinem Test bestätigt: ${wishes}`,
    look: (issue) => `Sieh dir das an: ${issue}`,
    notRead: (names) => `Nicht geprüft, weil hier nichts diese Sprache liest: ${names}`,
    commands: (names) => `Befehle: ${names}`,
    settings: (names) =>
      `Die Einstellungen stehen in .env.example (${names}): Kopiere die Datei nach .env und trage deine Werte ein.`,
    // German needs both forms, "1 Datei" and "2 Dateien", and as in English 0 takes the plural.
    files: (count, names) => `${count} ${count === 1 ? 'Datei' : 'Dateien'}: ${names}`,
    copy: (address) => `Falls die erste Seite langsam ist, steht hier eine zweite: ${address}`,
    nowhere: {
      usual: 'Ins Netz stellen ließ es sich gerade nicht. Es gibt nur den Download.',
      tooLarge: 'Es ist zu groß fürs Netz. Es gibt nur den Download.',
      noRoom: 'Für deine Seiten im Netz ist kein Platz mehr. Lösche ein älteres Projekt, das du nicht mehr brauchst.',
    },
    notWritten: 'noch nicht geschrieben',
    unreadable: 'lässt sich nicht lesen',
    // Leaves out the "In" of the English text: the path alone, a colon and the fault.
    inFile: (path, fault) => `${path}: ${fault}`,
    loads: (path, ref) => `${path} braucht ${ref}, und das gibt es im Projekt nicht`,
    checkFailed: 'Eine Prüfung ist fehlgeschlagen.',
    allKept: 'Alle Dateien bleiben erhalten.',
    // The numeral follows the list, as in "a.js, b.js und 2 weitere" for 2 more. With 0 the whole
    // addition is dropped, together with the space that leads it.
    untried: (tries, names, more) =>
      `Nach ${tries} Versuchen habe ich aufgehört. Diese Dateien sind noch fehlerhaft: ${names}${more > 0 ? ` und ${more} weitere` : ''}. Sag Bescheid, dann versuche ich es noch einmal.`,
    causes: {
      provider_unreachable: 'Das Modell war nicht erreichbar',
      provider_timeout: 'Das Modell hat zu lange gebraucht',
      rate_limit: 'Das Modell ist überlastet',
      credentials_missing: 'Das Modell hat den Schlüssel nicht angenommen',
      provider_refusal: 'Das Modell wollte das nicht schreiben',
      truncated: 'Die Antwort war leer oder abgeschnitten',
      unknown: 'Beim Schreiben ist etwas schiefgegangen',
      validation_exhausted: 'Die Datei ist auch nach den Reparaturen fehlerhaft',
      empty_patch: 'Die Datei ist auch nach den Reparaturen fehlerhaft',
      queue_unavailable: 'Die Änderung ließ sich nicht schreiben',
      scope_refusal: 'Gehört nicht zu den Dateien, die du wolltest',
      policy_refusal: 'Wird hier nicht geschrieben',
      ignored131: 'Steht auf deiner Ausschlussliste',
    },
  },
  es: {
    // The empty name turns into "tu app", which keeps the informal address used through the rest
    // of the Spanish texts.
    asItIs: (name) => `Tal como está: ${name || 'tu app'}.`,
    stayed: (name) => `Sin cambios: ${name || 'tu app'}.`,
    online: 'Abrir en línea',
    ownTab: 'Abrir en una pestaña',
    details: 'Detalles',
    oldOnline: 'La página en línea muestra aún la versión anterior, porque no se pudo contactar con su servidor.',
    faultIn: (path, fault) => `Queda un error en ${path}: ${fault}.`,
    testsFail: (detail) => `Algunas pruebas fallan: ${detail}.`,
    // Same split as in German: a fault is quoted after the colon, and an empty one is told as a
    // page that stayed empty.
    fails: (_, fault) => (fault ? `Al probarlo aparece un error: ${fault}` : 'Al probarlo se queda vacío.'),
    stillFails: 'Todavía tiene un error.',
    tried: (_, isSeen) => (isSeen ? 'Lo he probado y funciona.' : 'Aquí no se ha podido probar.'),
    absent: (phrase) => `«${phrase}» no aparece en el proyecto. Puede que esa parte falte todavía.`,
    cutShort: (names) => `${names} sigue como antes, porque solo volvió una parte. Pide el cambio otra vez.`,
    deadEnds: {
      link: (ref, path) => `El enlace a ${ref} en ${path} aún no lleva a ningún sitio.`,
      picture: (ref, path) => `Falta la imagen ${ref} en ${path}.`,
      style: (ref, path) => `Falta la hoja de estilo ${ref}, así que ${path} se ve sin diseño.`,
    },
    moreMissing: (count) => `Faltan ${count} enlaces e imágenes más.`,
    leftOut: (names) => `Sin incluir, porque habías nombrado otros archivos: ${names}.`,
    // In Spanish "archivo" is the everyday word for a file and is used so in the other texts here.
    // The archive is therefore called "archivo comprimido", and fromArchive speaks of the files
    // that were sent.
    notTaken: (names) => `No tomado de tu archivo comprimido: ${names}.`,
    keep: (page) => `Para guardarlo en tu ordenador, descomprime la descarga y abre **${page}**.`,
    converted: (language) => `Convertido a ${language}, con las mismas funciones y órdenes.`,
    asListed: 'Construido con exactamente los archivos que habías listado.',
    fromArchive: 'Construido a partir de los archivos que enviaste.',
    changed: (names) => `Cambiado: ${names}`,
    added: (names) => `Nuevo: ${names}`,
    removed: (names) => `Eliminado: ${names}`,
    unproven: (wishes) => `Pedido, pero sin confirmar con una prueba: ${wishes}`,
    look: (issue) => `Conviene mirarlo: ${issue}`,
    notRead: (names) => `Sin revisar, porque aquí nada lee ese lenguaje: ${names}`,
    commands: (names) => `Comandos: ${names}`,
    settings: (names) => `Los ajustes están en .env.example (${names}): cópialo a .env y pon tus valores.`,
    // The condition covers the noun only. The number and the list are the same in both forms.
    files: (count, names) => `${count} ${count === 1 ? 'archivo' : 'archivos'}: ${names}`,
    copy: (address) => `Por si la primera va lenta, aquí hay una segunda copia: ${address}`,
    nowhere: {
      usual: 'Ahora no se ha podido poner en línea. La descarga es la única copia.',
      tooLarge: 'Es demasiado grande para ponerlo en línea. La descarga es la única copia.',
      noRoom: 'Ya no queda espacio para tus páginas en línea. Elimina un proyecto antiguo que no necesites.',
    },
    notWritten: 'aún sin escribir',
    unreadable: 'no se puede leer',
    inFile: (path, fault) => `${path}: ${fault}`,
    loads: (path, ref) => `${path} necesita ${ref}, que no está en el proyecto`,
    checkFailed: 'Una comprobación ha fallado.',
    allKept: 'Todos los archivos se conservan.',
    // For 2 more the list ends in "y 2 más", and for 0 it goes straight to the full stop.
    untried: (tries, names, more) =>
      `Paré después de ${tries} intentos. Estos archivos aún tienen errores: ${names}${more > 0 ? ` y ${more} más` : ''}. Avísame y lo intento otra vez.`,
    causes: {
      provider_unreachable: 'No se pudo contactar con el modelo',
      provider_timeout: 'El modelo tardó demasiado',
      rate_limit: 'El modelo está saturado',
      credentials_missing: 'El modelo no aceptó la clave',
      provider_refusal: 'El modelo no quiso escribirlo',
      truncated: 'La respuesta llegó vacía o cortada',
      unknown: 'Algo salió mal al escribir',
      validation_exhausted: 'El archivo sigue con errores después de las reparaciones',
      empty_patch: 'El archivo sigue con errores después de las reparaciones',
      queue_unavailable: 'El cambio no se pudo escribir',
      scope_refusal: 'No está entre los archivos que pediste',
      policy_refusal: 'Aquí no se escribe',
      ignored131: 'Está en tu lista de exclusiones',
    },
  },
  fr: {
    // French sets a space before the colon, so the templates here have " :" where the other
    // languages have ":". Keep it when a text is changed.
    asItIs: (name) => `Tel quel : ${name || 'ton app'}.`,
    stayed: (name) => `Rien de changé : ${name || 'ton app'}.`,
    online: 'Ouvrir en ligne',
    ownTab: 'Ouvrir dans un onglet',
    details: 'Détails',
    oldOnline: "La page en ligne montre encore la version d'avant, car son serveur n'était pas joignable.",
    faultIn: (path, fault) => `Il reste une erreur dans ${path} : ${fault}.`,
    testsFail: (detail) => `Certains tests échouent : ${detail}.`,
    // Texts with a straight apostrophe stand in double quotes, since it would end a single-quoted
    // string. Both branches hold to that rule, as only the second one goes without a value to fill
    // in.
    fails: (_, fault) => (fault ? `À l'essai, une erreur apparaît : ${fault}` : "À l'essai, la page reste vide."),
    stillFails: 'Il reste une erreur.',
    tried: (_, isSeen) => (isSeen ? "Je l'ai essayé, et ça marche." : "Il n'a pas pu être essayé ici."),
    // The guillemets have spaces on the inside, as is usual in French. The Spanish and Italian
    // texts set them close to the phrase.
    absent: (phrase) => `« ${phrase} » n'apparaît nulle part dans le projet. Cette partie manque peut-être encore.`,
    cutShort: (names) =>
      `${names} est resté comme avant, car seule une partie en est revenue. Redemande la modification.`,
    deadEnds: {
      link: (ref, path) => `Le lien vers ${ref} sur ${path} ne mène encore nulle part.`,
      picture: (ref, path) => `L'image ${ref} sur ${path} manque.`,
      style: (ref, path) => `La feuille de style ${ref} manque, donc ${path} reste sans mise en forme.`,
    },
    moreMissing: (count) => `Il manque encore ${count} liens et images.`,
    leftOut: (names) => `Laissé de côté, car tu avais nommé d'autres fichiers : ${names}.`,
    notTaken: (names) => `Non repris de ton archive : ${names}.`,
    keep: (page) => `Pour le garder sur ton ordinateur, décompresse le téléchargement et ouvre **${page}**.`,
    converted: (language) => `Converti en ${language}, avec les mêmes fonctions et commandes.`,
    asListed: 'Construit avec exactement les fichiers que tu avais listés.',
    fromArchive: 'Construit à partir des fichiers de ton archive.',
    changed: (names) => `Modifié : ${names}`,
    added: (names) => `Nouveau : ${names}`,
    removed: (names) => `Supprimé : ${names}`,
    unproven: (wishes) => `Demandé, mais confirmé par aucun test : ${wishes}`,
    look: (issue) => `À regarder : ${issue}`,
    notRead: (names) => `Non vérifié, car rien ici ne lit ce langage : ${names}`,
    commands: (names) => `Commandes : ${names}`,
    settings: (names) => `Les réglages sont dans .env.example (${names}) : copie-le en .env et mets tes valeurs.`,
    // The space before the colon sits outside the condition, so it follows singular and plural
    // alike.
    files: (count, names) => `${count} ${count === 1 ? 'fichier' : 'fichiers'} : ${names}`,
    copy: (address) => `Si la première est lente, une deuxième copie est ici : ${address}`,
    nowhere: {
      usual: "Il n'a pas pu être mis en ligne pour le moment. Le téléchargement est la seule copie.",
      tooLarge: 'Il est trop grand pour être mis en ligne. Le téléchargement est la seule copie.',
      noRoom: "Il n'y a plus de place pour tes pages en ligne. Supprime un ancien projet dont tu n'as plus besoin.",
    },
    notWritten: 'pas encore écrit',
    unreadable: 'illisible',
    inFile: (path, fault) => `${path} : ${fault}`,
    loads: (path, ref) => `${path} a besoin de ${ref}, qui n'est pas dans le projet`,
    checkFailed: 'Une vérification a échoué.',
    allKept: 'Tous les fichiers sont conservés.',
    // For 2 more the list ends in "et 2 de plus". Written as a template literal, the text can hold
    // its apostrophes without escapes.
    untried: (tries, names, more) =>
      `J'ai arrêté après ${tries} essais. Ces fichiers ont encore des erreurs : ${names}${more > 0 ? ` et ${more} de plus` : ''}. Dis-le-moi et je réessaie.`,
    causes: {
      provider_unreachable: "Le modèle n'était pas joignable",
      provider_timeout: 'Le modèle a mis trop de temps',
      rate_limit: 'Le modèle est surchargé',
      credentials_missing: "Le modèle n'a pas accepté la clé",
      provider_refusal: "Le modèle n'a pas voulu l'écrire",
      truncated: 'La réponse était vide ou coupée',
      unknown: "Un problème est survenu pendant l'écriture",
      validation_exhausted: 'Le fichier a encore des erreurs après les réparations',
      empty_patch: 'Le fichier a encore des erreurs après les réparations',
      queue_unavailable: "La modification n'a pas pu être écrite",
      scope_refusal: 'Ne fait pas partie des fichiers demandés',
      policy_refusal: "N'est pas écrit ici",
      ignored131: "Figure dans ta liste d'exclusions",
    },
  },
  it: {
    // The Italian texts use the curly apostrophe, which does not end a single-quoted string. A
    // straight one typed into one of the plain strings would break the code.
    asItIs: (name) => `Così com’è: ${name || 'la tua app'}.`,
    stayed: (name) => `Nessuna modifica: ${name || 'la tua app'}.`,
    online: 'Apri online',
    ownTab: 'Apri in una scheda',
    details: 'Dettagli',
    oldOnline: 'La pagina online mostra ancora la versione di prima, perché il suo server non era raggiungibile.',
    faultIn: (path, fault) => `C’è ancora un errore in ${path}: ${fault}.`,
    testsFail: (detail) => `Alcuni test falliscono: ${detail}.`,
    fails: (_, fault) => (fault ? `Provandolo compare un errore: ${fault}` : 'Provandolo resta vuoto.'),
    stillFails: 'C’è ancora un errore.',
    // Like the other translations it goes by the flag alone, so a detail that exists only in told
    // is not passed on to the user.
    tried: (_, isSeen) => (isSeen ? 'L’ho provato e funziona.' : 'Qui non si è potuto provare.'),
    absent: (phrase) => `«${phrase}» non compare nel progetto. Forse quella parte manca ancora.`,
    cutShort: (names) =>
      `${names} è rimasto com’era, perché ne è tornata solo una parte. Chiedi la modifica ancora una volta.`,
    deadEnds: {
      link: (ref, path) => `Il link a ${ref} su ${path} non porta ancora da nessuna parte.`,
      picture: (ref, path) => `Manca l’immagine ${ref} su ${path}.`,
      style: (ref, path) => `Manca il foglio di stile ${ref}, quindi ${path} è senza grafica.`,
    },
    moreMissing: (count) => `Mancano altri ${count} link e immagini.`,
    leftOut: (names) => `Lasciato fuori, perché avevi nominato altri file: ${names}.`,
    notTaken: (names) => `Non ripreso dal tuo archivio: ${names}.`,
    keep: (page) => `Per tenerlo sul tuo computer, decomprimi il download e apri **${page}**.`,
    converted: (language) => `Convertito in ${language}, con le stesse funzioni e gli stessi comandi.`,
    asListed: 'Costruito esattamente con i file che avevi elencato.',
    fromArchive: 'Costruito dai file del tuo archivio.',
    changed: (names) => `Modificato: ${names}`,
    added: (names) => `Nuovo: ${names}`,
    removed: (names) => `Eliminato: ${names}`,
    unproven: (wishes) => `Richiesto, ma non confermato da un test: ${wishes}`,
    look: (issue) => `Da guardare: ${issue}`,
    notRead: (names) => `Non controllato, perché qui niente legge quel linguaggio: ${names}`,
    commands: (names) => `Comandi: ${names}`,
    settings: (names) => `Le impostazioni sono in .env.example (${names}): copialo in .env e metti i tuoi valori.`,
    // No condition on the count, because "file" has the same form for one and for many in Italian:
    // "1 file" and "3 file".
    files: (count, names) => `${count} file: ${names}`,
    copy: (address) => `Se la prima è lenta, qui c’è una seconda copia: ${address}`,
    nowhere: {
      usual: 'Adesso non si è potuto mettere online. Il download è l’unica copia.',
      tooLarge: 'È troppo grande per andare online. Il download è l’unica copia.',
      noRoom: 'Non c’è più spazio per le tue pagine online. Elimina un vecchio progetto che non ti serve più.',
    },
    notWritten: 'non ancora scritto',
    unreadable: 'non si riesce a leggere',
    inFile: (path, fault) => `${path}: ${fault}`,
    loads: (path, ref) => `${path} ha bisogno di ${ref}, che non è nel progetto`,
    checkFailed: 'Un controllo è fallito.',
    allKept: 'Tutti i file restano.',
    // Here the numeral comes last, "e altri 2" for 2 more, so the full stop follows the number
    // directly.
    untried: (tries, names, more) =>
      `Mi sono fermato dopo ${tries} tentativi. Questi file hanno ancora errori: ${names}${more > 0 ? ` e altri ${more}` : ''}. Dimmelo e riprovo.`,
    causes: {
      provider_unreachable: 'Il modello non era raggiungibile',
      provider_timeout: 'Il modello ci ha messo troppo',
      rate_limit: 'Il modello è sovraccarico',
      credentials_missing: 'Il modello non ha accettato la chiave',
      provider_refusal: 'Il modello non ha voluto scriverlo',
      truncated: 'La risposta era vuota o tagliata',
      unknown: 'Qualcosa è andato storto durante la scrittura',
      validation_exhausted: 'Il file ha ancora errori dopo le riparazioni',
      empty_patch: 'Il file ha ancora errori dopo le riparazioni',
      queue_unavailable: 'La modifica non si è potuta scrivere',
      scope_refusal: 'Non è tra i file che hai chiesto',
      policy_refusal: 'Qui non viene scritto',
      ignored131: 'È nella tua lista di esclusione',
    },
  },
  pt: {
    asItIs: (name) => `Do jeito que está: ${name || 'seu app'}.`,
    stayed: (name) => `Nada mudou: ${name || 'seu app'}.`,
    online: 'Abrir online',
    ownTab: 'Abrir em uma aba',
    details: 'Detalhes',
    oldOnline: 'A página online ainda mostra a versão anterior, porque o servidor dela não estava acessível.',
    faultIn: (path, fault) => `Ainda há um erro em ${path}: ${fault}.`,
    testsFail: (detail) => `Alguns testes falham: ${detail}.`,
    // The blank-page sentence carries its own full stop, while the branch with a fault leaves the
    // ending to the fault text.
    fails: (_, fault) => (fault ? `Ao testar aparece um erro: ${fault}` : 'Ao testar, fica vazio.'),
    stillFails: 'Ainda há um erro.',
    tried: (_, isSeen) => (isSeen ? 'Eu testei e funciona.' : 'Aqui não foi possível testar.'),
    absent: (phrase) => `“${phrase}” não aparece no projeto. Talvez essa parte ainda falte.`,
    cutShort: (names) => `${names} ficou como antes, porque só voltou uma parte. Peça a alteração de novo.`,
    deadEnds: {
      link: (ref, path) => `O link para ${ref} em ${path} ainda não leva a lugar nenhum.`,
      picture: (ref, path) => `Falta a imagem ${ref} em ${path}.`,
      style: (ref, path) => `Falta a folha de estilo ${ref}, então ${path} fica sem visual.`,
    },
    moreMissing: (count) => `Faltam mais ${count} links e imagens.`,
    leftOut: (names) => `Deixado de fora, porque você tinha citado outros arquivos: ${names}.`,
    // "Arquivo" means a file in these texts, so the archive is spelled out as "arquivo
    // compactado", for the same reason as in Spanish.
    notTaken: (names) => `Não aproveitado do seu arquivo compactado: ${names}.`,
    keep: (page) => `Para guardar no seu computador, descompacte o download e abra **${page}**.`,
    converted: (language) => `Convertido para ${language}, com as mesmas funções e comandos.`,
    asListed: 'Construído com exatamente os arquivos que você listou.',
    fromArchive: 'Construído a partir dos arquivos que você enviou.',
    changed: (names) => `Alterado: ${names}`,
    added: (names) => `Novo: ${names}`,
    removed: (names) => `Excluído: ${names}`,
    unproven: (wishes) => `Pedido, mas não confirmado por um teste: ${wishes}`,
    look: (issue) => `Vale conferir: ${issue}`,
    notRead: (names) => `Não verificado, porque nada aqui lê essa linguagem: ${names}`,
    commands: (names) => `Comandos: ${names}`,
    settings: (names) => `As configurações estão em .env.example (${names}): copie para .env e ponha os seus valores.`,
    files: (count, names) => `${count} ${count === 1 ? 'arquivo' : 'arquivos'}: ${names}`,
    copy: (address) => `Se a primeira estiver lenta, há uma segunda cópia aqui: ${address}`,
    nowhere: {
      usual: 'Não foi possível colocar online agora. O download é a única cópia.',
      tooLarge: 'É grande demais para ficar online. O download é a única cópia.',
      noRoom: 'Não há mais espaço para as suas páginas online. Exclua um projeto antigo de que não precisa mais.',
    },
    notWritten: 'ainda não escrito',
    unreadable: 'não dá para ler',
    inFile: (path, fault) => `${path}: ${fault}`,
    loads: (path, ref) => `${path} precisa de ${ref}, que não está no projeto`,
    checkFailed: 'Uma verificação falhou.',
    allKept: 'Todos os arquivos continuam guardados.',
    // For 2 more the list ends in "e mais 2", and with 0 nothing stands between the names and the
    // full stop.
    untried: (tries, names, more) =>
      `Parei depois de ${tries} tentativas. Estes arquivos ainda têm erros: ${names}${more > 0 ? ` e mais ${more}` : ''}. Avise e eu tento de novo.`,
    causes: {
      provider_unreachable: 'O modelo não estava acessível',
      provider_timeout: 'O modelo demorou demais',
      rate_limit: 'O modelo está sobrecarregado',
      credentials_missing: 'O modelo não aceitou a chave',
      provider_refusal: 'O modelo não quis escrever isso',
      truncated: 'A resposta veio vazia ou cortada',
      unknown: 'Algo deu errado ao escrever',
      validation_exhausted: 'O arquivo ainda tem erros depois dos consertos',
      empty_patch: 'O arquivo ainda tem erros depois dos consertos',
      queue_unavailable: 'Não foi possível gravar a alteração',
      scope_refusal: 'Não está entre os arquivos que você pediu',
      policy_refusal: 'Aqui isso não é escrito',
      ignored131: 'Está na sua lista de exclusões',
    },
  },
  zh: {
    // Chinese texts use full-width punctuation, here the colon and the full stop, which brings its
    // own spacing. No space is therefore typed after it.
    asItIs: (name) => `就是这样：${name || '你的应用'}。`,
    stayed: (name) => `没有改动：${name || '你的应用'}。`,
    online: '在线打开',
    ownTab: '在标签页中打开',
    details: '详细信息',
    oldOnline: '在线网页仍是之前的版本，因为连接不到它的服务器。',
    faultIn: (path, fault) => `${path} 里还有错误：${fault}。`,
    testsFail: (detail) => `有些测试没有通过：${detail}。`,
    fails: (_, fault) => (fault ? `试用时出现错误：${fault}` : '试用时页面是空的。'),
    stillFails: '它还有错误。',
    tried: (_, isSeen) => (isSeen ? '我试用过，可以运行。' : '这里无法试用它。'),
    absent: (phrase) => `项目里找不到“${phrase}”，这部分可能还没有做好。`,
    cutShort: (names) => `${names} 保持原样，因为只返回了一部分。请再要求一次修改。`,
    deadEnds: {
      // The page comes before the target in this sentence, the reverse of the parameter order. The
      // parameters keep their places, since callers pass them by position.
      link: (ref, path) => `${path} 上指向 ${ref} 的链接还打不开。`,
      picture: (ref, path) => `${path} 上缺少图片 ${ref}。`,
      style: (ref, path) => `缺少样式表 ${ref}，所以 ${path} 看起来很简单。`,
    },
    moreMissing: (count) => `另外还缺少 ${count} 个链接和图片。`,
    leftOut: (names) => `未包含，因为你指定了其他文件：${names}。`,
    notTaken: (names) => `没有从你的压缩包中采用：${names}。`,
    keep: (page) => `想保存在电脑上，请解压下载的文件并打开 **${page}**。`,
    converted: (language) => `已转换成 ${language}，功能和命令不变。`,
    asListed: '严格按照你列出的文件制作。',
    fromArchive: '根据你压缩包里的文件制作。',
    changed: (names) => `已修改：${names}`,
    added: (names) => `新增：${names}`,
    removed: (names) => `已删除：${names}`,
    unproven: (wishes) => `你要求过，但没有测试能证明：${wishes}`,
    look: (issue) => `值得看一下：${issue}`,
    notRead: (names) => `没有检查，因为这里无法读取该语言：${names}`,
    commands: (names) => `命令：${names}`,
    settings: (names) => `它读取的设置在 .env.example（${names}）：复制成 .env 并填上你自己的值。`,
    // A measure word follows the number and the noun does not change, so one form serves every
    // count.
    files: (count, names) => `${count} 个文件：${names}`,
    copy: (address) => `如果第一个比较慢，这里还有一份：${address}`,
    nowhere: {
      usual: '现在无法放到网上，只有下载的这一份。',
      tooLarge: '它太大，无法放到网上，只有下载的这一份。',
      noRoom: '你的在线网页已没有空间。请删除一个不再需要的旧项目。',
    },
    notWritten: '还没有写',
    unreadable: '无法读取',
    inFile: (path, fault) => `${path}：${fault}`,
    loads: (path, ref) => `${path} 需要 ${ref}，但项目里没有`,
    checkFailed: '有一项检查没有通过。',
    allKept: '所有文件都保留着。',
    // The addition opens with its own full-width comma, so that goes too when more is 0. For 2
    // more the list ends in "，还有 2 个".
    untried: (tries, names, more) =>
      `试了 ${tries} 次后我停下了。这些文件仍有错误：${names}${more > 0 ? `，还有 ${more} 个` : ''}。告诉我一声，我再试一次。`,
    causes: {
      provider_unreachable: '连接不到模型',
      provider_timeout: '模型用时过长',
      rate_limit: '模型繁忙',
      credentials_missing: '模型没有接受密钥',
      provider_refusal: '模型拒绝写这部分',
      truncated: '回复是空的或不完整',
      unknown: '写入时出了问题',
      validation_exhausted: '修复后文件仍有错误',
      empty_patch: '修复后文件仍有错误',
      queue_unavailable: '无法写入修改',
      scope_refusal: '不在你要求的文件之中',
      policy_refusal: '这里不会写它',
      ignored131: '在你的排除列表中',
    },
  },
}

/** In the language that the user writes here. */
export function deliveryWordsIn({ messages }: Pick<Chat, 'messages'>): DeliveryWords {
  // Code es gives the Spanish set. When no language is found, or one that has no entry such as
  // English, the lookup misses and english is the answer, so a caller gets usable words in those
  // cases too. The choice follows the messages at the time of the call: keep the returned object
  // for one report, because a later call may answer in another language.
  return replies[latestTongue(messages) ?? ''] ?? english
}
