/*
 * Holds the fixed sentences said around a build, in English and six other languages.
 * `stageRepliesIn` looks at the messages of a chat and hands back one whole set, so a caller picks
 * sentences by key and needs to know nothing of the language. Plain strings are said as they
 * stand; the functions put in names, counts, paths or reasons. As each set has the type
 * `StageReplies`, a key added there has to be worded in all of them before the code compiles. The
 * sets are shared objects and must not be changed by a caller.
 */
import type { Chat } from '#core/records'
import { latestTongue } from '#rules/language/languages'

/** What is said between the first idea of a build and its first file, and when one waits, is stopped or goes on. */
export interface StageReplies {
  /**
   * Promises that nothing is built before the user has finished, so a build must not start along
   * with it.
   */
  describe: string
  /**
   * Claims two things that must hold when it is said: the description is saved, and no build has
   * begun.
   */
  noted: string
  /**
   * The plan that was turned down must stay at hand, because the text still offers to build it.
   */
  declined: string
  /**
   * Speaks of the description alone and of beginning later, where `jobStopped` speaks of a project
   * that has files.
   */
  stopped: string
  /**
   * Denies only builds. Other work may still be running when this is said.
   */
  nothingBuilds: string
  /**
   * For a build taken out of the queue. It comes back only on a new go-ahead from the user.
   */
  leftQueue: string
  /**
   * Goes further than `nothingBuilds`: it would be untrue while work of another kind is running.
   */
  nothingRuns: string
  /**
   * Fits a job that leaves a project behind, since it says that the project and its files are
   * kept.
   */
  jobStopped: string
  /**
   * No model answered at all. Where an answer came and was no good, `unusable` is the one to say.
   */
  unreachable: string
  /**
   * Like `unreachable`, it leaves the next try to the user, so nothing should be tried again by
   * itself after it.
   */
  unusable: string
  /**
   * The chat holds no message that a build could start from, so the user is asked for one.
   */
  noMessage: string
  /**
   * Names what would be built when the wish is unclear: a simple list of tasks, the same in all
   * languages. A plan that goes with it has to match.
   */
  startSmall: string
  /**
   * Promises to show what was understood, which comes before any plan. `nothingYet` promises the
   * plan itself.
   */
  noDescription: string
  /**
   * Complete as a notice, whether or not the plan stands below it.
   */
  planReady: string
  /**
   * Needs the plan right after it, as the sentence shows nothing by itself.
   */
  hereIsPlan: string
  /**
   * There is no plan to show. One is offered as soon as the user says what to build.
   */
  noPlan: string
  /**
   * The user has been shown what was understood and hasn't confirmed it yet. Only after that is
   * the plan drawn up.
   */
  notPlannedYet: string
  /**
   * Ends in a colon, so the list of files has to follow. An empty name is replaced by a general
   * word for the app.
   */
  filesOf: (name: string) => string
  /**
   * A question, so it belongs at the end of what is said, where the user can answer it.
   */
  shallChange: string
  /**
   * Sends someone who wants to build back to describing, with the plan promised as the next step.
   */
  nothingYet: string
  /**
   * Leads to a change of the finished project instead of a second build of the same thing.
   */
  isBuilt: string
  /**
   * Promises that the build starts by itself when the running one is over, so it has to be in the
   * queue by then.
   */
  queued: string
  /**
   * Tells the user why another build went first: this one is on hold in its chat, and the queue
   * didn't wait for it.
   */
  skipped: string
  /**
   * The plan that was shown is still good here, and a repeated go-ahead builds it. With
   * `specChanged` it no longer is.
   */
  notClear: string
  /**
   * The plan is out of date and wasn't built. The user is asked to describe the wish again, not
   * just to agree.
   */
  specChanged: string
  /**
   * Here too the plan is out of date, but drawing a new one has failed. A word from the user is
   * enough for the next try.
   */
  notRedrawn: string
  /**
   * The good outcome beside `notRedrawn`: a new plan exists and can be shown with it.
   */
  redrawn: string
  /** In what is folded below a plan. */
  files: (count: number) => string
  /**
   * Heads the points that come from the user, as opposed to those of `myChoice`.
   */
  fromYou: string
  /**
   * Closes a shortened list. The count is that of the points left out, not of all.
   */
  more: (count: number) => string
  /**
   * Adds the full stop itself, so `what` should come without one. The wording leaves the user free
   * to decide otherwise.
   */
  myChoice: (what: string) => string
  /**
   * Puts both texts in as they are given. `why` stands at the end or in brackets, so a short
   * phrase fits best.
   */
  leftOut: (path: string, why: string) => string
  /**
   * Has a small first letter and no full stop where the language has them, so that it can stand as
   * the `why` of `leftOut`.
   */
  noReason: string
  /** Whether a finished project is to be turned into another language. */
  convert: (language: string) => string
  /**
   * The three languages are written out in each translation, so a change to what can be converted
   * has to be made in all of them.
   */
  convertsTo: string
  /**
   * Concerns a build in this same chat and asks the user to wait. `queued` concerns a build that
   * is running elsewhere or for something else.
   */
  buildRuns: string
  /**
   * The archive can't be fetched again from here. Only the user can bring it back by attaching it.
   */
  zipGone: string
  /**
   * The ellipsis marks it as work in progress, so it should give way to a result such as
   * `hereIsPlan` or `noFiles`.
   */
  planning: string
  /**
   * Also a line for work in progress, for a project that is to be changed and not planned from the
   * start.
   */
  looking: string
  /**
   * Gives an assurance that the project is as it was, so it fits only when the failed attempt has
   * altered nothing.
   */
  notChanged: string
  /**
   * Assures that messages sent during a build are not lost but come after it.
   */
  waits: string
  /**
   * Explains an unfinished build after the app was closed. It says what happened and doesn't
   * promise to go on.
   */
  wasClosed: string
  /**
   * An answer may have come, but no file could be taken from it. Naming the files is offered as a
   * way round that.
   */
  noFiles: string
  /**
   * Says that a new try is already being made, unlike `unreachable` and `unusable`, which wait for
   * the user's word.
   */
  tries: string
  /**
   * The build hasn't ended, so there is nothing to take up again. For one that can't go on, see
   * `isOver`.
   */
  isAtWork: string
  /**
   * Closes the old job for good and offers a new plan, so it doesn't fit a build that is only
   * paused.
   */
  isOver: string
  /**
   * The user is content with an unfinished state. Files already written must stay for this to be
   * true.
   */
  leftAtThat: string
  /**
   * Hides without deleting, and says so, to tell it apart from `gone`.
   */
  outOfSight: string
  /**
   * Answers the return of what `outOfSight` has hidden.
   */
  hereAgain: string
  /**
   * Tells the order that is needed: first the stop, then the undoing, which the user has to ask
   * for again.
   */
  stopToUndo: string
  /**
   * Only the unfinished change was taken back. Where the project itself goes, `gone` is said.
   */
  unfinishedUndone: string
  /**
   * Says how to get the project back, by its name. `isOnline` adds that its page on the web goes
   * too, though perhaps later.
   */
  gone: (name: string, isOnline: boolean) => string
}

/**
 * Serves as the fallback as well, for users whose language has no set in `replies`.
 */
const english: StageReplies = {
  describe:
    "Go ahead - describe your project. I'll wait until you've finished explaining it before I start building anything.",
  noted:
    'Noted - I have saved that description and I have not started building anything. Keep going, or just tell me to build it when you are ready.',
  declined:
    'All right, I won\'t build it. Tell me what should be different, or say "build it" if you want this plan after all.',
  stopped:
    'Stopped - nothing is building now. Your description stays saved here; say "start building" when you want me to begin.',
  nothingBuilds: 'Nothing is building right now.',
  leftQueue: 'Your build no longer waits for its turn. Say "build it" if you want it after all.',
  nothingRuns: 'Nothing is running right now.',
  jobStopped: 'Stopped that job. The project and its files stay saved here.',
  unreachable: 'No model could be reached to plan it just now. Say the word and I will try again.',
  unusable: 'The plan for it came back unusable. Say the word and I will try again.',
  noMessage: "I don't have a message to build from in this chat — tell me what you'd like built.",
  startSmall: "I'm not sure what you have in mind, so I would begin with a simple task manager.",
  noDescription:
    "There's no description in this chat yet — tell me what you'd like built and I'll show you what I understood first.",
  planReady: 'The plan is ready.',
  hereIsPlan: 'Here is the plan.',
  noPlan: "There's no plan in this chat yet — tell me what you'd like built and I'll draw one up.",
  notPlannedYet:
    "I haven't drawn up the plan yet — first tell me if what I showed you is right, and I'll draw it up from there.",
  // `Shop` gives `These are the files of your Shop:`, and a project without a name gives `your
  // app`.
  filesOf: (name) => `These are the files of your ${name || 'app'}:`,
  shallChange: 'Shall I change anything?',
  nothingYet: "There's nothing to build yet — tell me what you'd like built and I'll show you the plan first.",
  isBuilt: 'It is built already. Say what you want changed.',
  queued: 'Another build is running — yours is queued and starts when it lands.',
  skipped: 'The build you queued is on hold in this chat — I skipped it and started the next queued build instead.',
  notClear:
    "I couldn't start that build — your go-ahead didn't come through as a clear instruction to build. Say 'build it' again and I'll start from the plan I showed.",
  specChanged:
    "What you described changed after I showed the plan, so I didn't build the old one. Tell me once more what you'd like built and I'll draw up a fresh plan.",
  notRedrawn:
    "What you described has changed since I showed the plan, and I couldn't draw up the updated plan just now. Say the word and I'll try again.",
  redrawn: 'You have changed what you want since the plan, so I have drawn it up anew.',
  // Only exactly 1 takes the singular, so 0 gives `0 files`.
  files: (count) => `${count} ${count === 1 ? 'file' : 'files'}`,
  fromYou: 'From what you told me:',
  // With 12 points of which 5 are shown, the caller passes 7 and gets `and 7 more`.
  more: (count) => `and ${count} more`,
  // Several choices can go into one sentence if the caller joins them first, for instance
  // `colours, fonts`.
  myChoice: (what) => `I will choose this myself unless you tell me: ${what}.`,
  // `src/a.ts` with `noReason` gives `Left out: src/a.ts — no evidence in your request`.
  leftOut: (path, why) => `Left out: ${path} — ${why}`,
  noReason: 'no evidence in your request',
  // Asks before anything is converted, because a question about a language can sound like a
  // request for it.
  convert: (language) => `Did you want me to convert this project to ${language}, or were you just asking about it?`,
  convertsTo: 'Here a project can be turned into Python, JavaScript or TypeScript.',
  buildRuns: 'A build is running in this chat — wait for it to finish first.',
  zipGone: 'The ZIP is no longer on this device. Attach it again, and I can go on with it.',
  planning: 'Planning the files…',
  looking: 'Looking for what to change…',
  notChanged: 'No model could be reached just now, so nothing has changed. Say it once more and I will try again.',
  waits: 'What you sent meanwhile waits until this build is done.',
  wasClosed: 'It was still being built when the app was closed.',
  noFiles: 'No list of files came of it. Say it in other words, or name the files.',
  tries: 'Trying it again.',
  isAtWork: 'It is still being built.',
  isOver: 'That one can no longer go on. Tell me what you want built, and I will plan it anew.',
  leftAtThat: 'All right, I leave it at that. What is written is kept.',
  outOfSight: 'It is out of sight. The files are kept.',
  hereAgain: 'Here it is again.',
  stopToUndo: 'The build is still running — stop it first, then I can undo it.',
  unfinishedUndone: 'The change that was not finished is undone.',
  // The fallback is `my app` and not `your app` as in `filesOf`, since this is a phrase for the
  // user to say. The space before the second sentence belongs to the optional part, so none is
  // left over when the project has no page online.
  gone: (name, isOnline) =>
    `It is undone. Say “open ${name || 'my app'}” if you want it back.${isOnline ? ' Its page online goes as soon as its server can be reached.' : ''}`,
}

/**
 * Keyed by the codes that `latestTongue` gives. English has no entry, because whatever isn't found
 * here ends up with it. A further language needs its set here under just the code that comes from
 * there.
 */
const replies: Readonly<Record<string, StageReplies>> = {
  de: {
    describe: 'Erzähl mir in Ruhe von deinem Projekt. Ich fange erst an zu bauen, wenn du fertig bist.',
    noted:
      'Notiert. Ich habe die Beschreibung gespeichert und noch nichts gebaut. Erzähl weiter, oder sag „bau es“, wenn es so weit ist.',
    declined:
      'Gut, ich baue es nicht. Sag mir, was anders sein soll, oder sag „bau es“, wenn du den Plan doch so willst.',
    stopped:
      'Angehalten, es wird nichts mehr gebaut. Deine Beschreibung bleibt hier gespeichert. Sag „bau es“, wenn ich anfangen soll.',
    nothingBuilds: 'Es wird gerade nichts gebaut.',
    leftQueue: 'Dein Projekt wartet nicht mehr. Sag „bau es“, wenn du es doch willst.',
    nothingRuns: 'Es läuft gerade nichts.',
    jobStopped: 'Angehalten. Das Projekt und seine Dateien bleiben hier gespeichert.',
    unreachable: 'Zum Planen war gerade kein Modell erreichbar. Sag Bescheid, dann versuche ich es noch einmal.',
    unusable: 'Der Plan dafür war nicht zu gebrauchen. Sag Bescheid, dann versuche ich es noch einmal.',
    noMessage: 'In diesem Chat steht noch nichts, was ich bauen könnte. Sag mir, was du haben möchtest.',
    startSmall: 'Ich bin nicht sicher, was du meinst, und würde mit einer einfachen Aufgabenliste anfangen.',
    noDescription:
      'In diesem Chat gibt es noch keine Beschreibung. Sag mir, was du haben möchtest, dann zeige ich dir zuerst, was ich verstanden habe.',
    planReady: 'Der Plan ist fertig.',
    hereIsPlan: 'Hier ist der Plan.',
    noPlan: 'In diesem Chat gibt es noch keinen Plan. Sag mir, was du haben möchtest, dann mache ich einen.',
    notPlannedYet:
      'Den Plan gibt es noch nicht. Sag mir erst, ob ich dich richtig verstanden habe, dann mache ich ihn.',
    // The name stands in brackets, so the sentence stays right whatever its gender or number: `Das
    // sind die Dateien (Shop):`.
    filesOf: (name) => `Das sind die Dateien (${name || 'deine App'}):`,
    shallChange: 'Soll ich etwas ändern?',
    nothingYet: 'Es gibt noch nichts zu bauen. Sag mir, was du haben möchtest, dann zeige ich dir zuerst den Plan.',
    isBuilt: 'Es ist schon gebaut. Sag mir, was anders werden soll.',
    queued: 'Ich baue gerade etwas anderes. Deins ist vorgemerkt und beginnt gleich danach.',
    skipped: 'Was du vorgemerkt hattest, ist in diesem Chat angehalten. Ich mache mit dem nächsten weiter.',
    notClear:
      'Ich habe nicht angefangen, weil mir nicht klar war, ob ich bauen soll. Sag noch einmal „bau es“, dann beginne ich mit dem gezeigten Plan.',
    specChanged:
      'Deine Beschreibung hat sich seit dem Plan geändert, deshalb habe ich den alten nicht gebaut. Sag mir noch einmal, was du haben möchtest, dann mache ich einen neuen.',
    notRedrawn:
      'Deine Beschreibung hat sich seit dem Plan geändert, und der neue ist mir gerade nicht gelungen. Sag Bescheid, dann versuche ich es noch einmal.',
    redrawn: 'Du willst es inzwischen anders, deshalb habe ich neu geplant.',
    // `1 Datei`, but `0 Dateien` and `2 Dateien`.
    files: (count) => `${count} ${count === 1 ? 'Datei' : 'Dateien'}`,
    fromYou: 'Das hast du mir gesagt:',
    // Has no noun, so it can follow a list of files as well as one of features.
    more: (count) => `und ${count} weitere`,
    myChoice: (what) => `Das entscheide ich selbst, wenn du nichts anderes sagst: ${what}.`,
    // The reason is in brackets, where `noReason` can stand as a short clause without a capital
    // letter.
    leftOut: (path, why) => `Weggelassen: ${path} (${why})`,
    noReason: 'davon hast du nichts gesagt',
    // The language is put in uninflected, so a bare name such as `Python` is expected.
    convert: (language) => `Soll ich dieses Projekt in ${language} umschreiben, oder war das nur eine Frage?`,
    convertsTo: 'Hier kann ich ein Projekt in Python, JavaScript oder TypeScript umschreiben.',
    buildRuns: 'In diesem Chat wird gerade gebaut. Warte bitte, bis das fertig ist.',
    zipGone: 'Das ZIP ist nicht mehr auf diesem Gerät. Häng es noch einmal an, dann kann ich damit weitermachen.',
    planning: 'Ich plane die Dateien…',
    looking: 'Ich suche, was zu ändern ist…',
    notChanged: 'Gerade war kein Modell erreichbar, deshalb ist nichts geändert. Sag es noch einmal.',
    waits: 'Was du inzwischen geschickt hast, wartet, bis das hier fertig ist.',
    wasClosed: 'Es war noch in Arbeit, als die App geschlossen wurde.',
    noFiles: 'Daraus ist keine Liste von Dateien geworden. Sag es mit anderen Worten oder nenne die Dateien.',
    tries: 'Ich versuche es noch einmal.',
    isAtWork: 'Ich baue noch daran.',
    isOver: 'Damit geht es nicht mehr weiter. Sag mir, was du haben möchtest, dann plane ich neu.',
    leftAtThat: 'Gut, ich lasse es dabei. Was geschrieben ist, bleibt.',
    outOfSight: 'Es ist ausgeblendet. Die Dateien bleiben.',
    hereAgain: 'Hier ist es wieder.',
    stopToUndo: 'Ich baue noch. Halte das erst an, dann kann ich es zurücknehmen.',
    unfinishedUndone: 'Die Änderung, die nicht fertig wurde, ist zurückgenommen.',
    // The quotation marks are the German pair, and the words between them are what the user can
    // say to get the project back.
    gone: (name, isOnline) =>
      `Zurückgenommen. Sag „öffne ${name || 'meine App'}“, wenn du es wiederhaben willst.${isOnline ? ' Die Seite im Netz verschwindet, sobald ihr Server erreichbar ist.' : ''}`,
  },
  es: {
    describe: 'Adelante, cuéntame tu proyecto. No empiezo a construir nada hasta que hayas terminado.',
    noted:
      'Anotado. He guardado la descripción y todavía no he construido nada. Sigue contando, o di «constrúyelo» cuando quieras.',
    declined:
      'De acuerdo, no lo construyo. Dime qué debe ser distinto, o di «constrúyelo» si al final quieres este plan.',
    stopped:
      'Parado, ya no se construye nada. Tu descripción sigue guardada aquí. Di «constrúyelo» cuando quieras que empiece.',
    nothingBuilds: 'Ahora no se está construyendo nada.',
    leftQueue: 'Tu proyecto ya no espera su turno. Di «constrúyelo» si al final lo quieres.',
    nothingRuns: 'Ahora no hay nada en marcha.',
    jobStopped: 'Parado. El proyecto y sus archivos siguen guardados aquí.',
    unreachable: 'Ahora no he podido contactar con ningún modelo para planearlo. Avísame y lo intento otra vez.',
    unusable: 'El plan que salió no sirve. Avísame y lo intento otra vez.',
    noMessage: 'En este chat aún no hay nada que construir. Dime qué te gustaría tener.',
    startSmall: 'No sé bien qué tienes en mente, así que empezaría con una lista de tareas sencilla.',
    noDescription:
      'En este chat aún no hay ninguna descripción. Dime qué te gustaría tener y primero te enseño lo que he entendido.',
    planReady: 'El plan está listo.',
    hereIsPlan: 'Aquí está el plan.',
    noPlan: 'En este chat aún no hay ningún plan. Dime qué te gustaría tener y hago uno.',
    notPlannedYet: 'Todavía no hay plan. Dime primero si te he entendido bien y lo hago.',
    // As in German, brackets spare the sentence any agreement with the name.
    filesOf: (name) => `Estos son los archivos (${name || 'tu app'}):`,
    shallChange: '¿Cambio algo?',
    nothingYet: 'Todavía no hay nada que construir. Dime qué te gustaría tener y primero te enseño el plan.',
    isBuilt: 'Ya está construido. Dime qué quieres cambiar.',
    queued: 'Ahora estoy construyendo otra cosa. Lo tuyo está en cola y empieza justo después.',
    skipped: 'Lo que tenías en cola está en espera en este chat. Sigo con el siguiente.',
    notClear:
      'No he empezado porque no me quedó claro si debía construirlo. Di otra vez «constrúyelo» y empiezo con el plan que te enseñé.',
    specChanged:
      'Tu descripción cambió después del plan, así que no construí el antiguo. Dime otra vez qué te gustaría tener y hago uno nuevo.',
    notRedrawn:
      'Tu descripción ha cambiado desde el plan, y ahora no he podido hacer el nuevo. Avísame y lo intento otra vez.',
    redrawn: 'Has cambiado lo que quieres, así que he hecho un plan nuevo.',
    // `1 archivo`, and the plural for all other counts, 0 included.
    files: (count) => `${count} ${count === 1 ? 'archivo' : 'archivos'}`,
    fromYou: 'Esto es lo que me has dicho:',
    // The same form serves for one or many, as `más` doesn't change.
    more: (count) => `y ${count} más`,
    myChoice: (what) => `Esto lo elijo yo si no dices otra cosa: ${what}.`,
    // Brackets around the reason, as in the German set, so that `no lo has pedido` fits in.
    leftOut: (path, why) => `Sin incluir: ${path} (${why})`,
    noReason: 'no lo has pedido',
    convert: (language) => `¿Quieres que convierta este proyecto a ${language}, o era solo una pregunta?`,
    convertsTo: 'Aquí puedo convertir un proyecto a Python, JavaScript o TypeScript.',
    buildRuns: 'En este chat se está construyendo algo. Espera a que termine.',
    zipGone: 'El ZIP ya no está en este dispositivo. Adjúntalo otra vez y sigo con él.',
    planning: 'Planeando los archivos…',
    looking: 'Buscando qué hay que cambiar…',
    notChanged: 'Ahora no he podido contactar con ningún modelo, así que nada ha cambiado. Dímelo otra vez.',
    waits: 'Lo que has enviado mientras tanto espera hasta que esto termine.',
    wasClosed: 'Todavía se estaba construyendo cuando se cerró la app.',
    noFiles: 'De ahí no salió ninguna lista de archivos. Dilo con otras palabras o nombra los archivos.',
    tries: 'Lo intento otra vez.',
    isAtWork: 'Todavía lo estoy construyendo.',
    isOver: 'Ese ya no puede seguir. Dime qué te gustaría tener y hago un plan nuevo.',
    leftAtThat: 'De acuerdo, lo dejo así. Lo que está escrito se conserva.',
    outOfSight: 'Está oculto. Los archivos se conservan.',
    hereAgain: 'Aquí está otra vez.',
    stopToUndo: 'Todavía lo estoy construyendo. Páralo primero y luego puedo deshacerlo.',
    unfinishedUndone: 'El cambio que no se terminó está deshecho.',
    // The phrase to say starts with `abre`, and without a name it reads `abre mi app`.
    gone: (name, isOnline) =>
      `Está deshecho. Di «abre ${name || 'mi app'}» si lo quieres de vuelta.${isOnline ? ' Su página en línea desaparece en cuanto se pueda contactar con su servidor.' : ''}`,
  },
  fr: {
    describe: "Vas-y, décris-moi ton projet. Je ne commence rien avant que tu aies fini d'expliquer.",
    noted:
      "C'est noté. J'ai enregistré la description et je n'ai encore rien construit. Continue, ou dis « construis-le » quand tu es prêt.",
    declined:
      "D'accord, je ne le construis pas. Dis-moi ce qui doit changer, ou dis « construis-le » si tu veux ce plan malgré tout.",
    stopped:
      "C'est arrêté, plus rien n'est en construction. Ta description reste enregistrée ici. Dis « construis-le » quand je dois commencer.",
    nothingBuilds: "Rien n'est en construction en ce moment.",
    leftQueue: "Ton projet n'attend plus son tour. Dis « construis-le » si tu le veux malgré tout.",
    nothingRuns: "Rien n'est en cours en ce moment.",
    jobStopped: "C'est arrêté. Le projet et ses fichiers restent enregistrés ici.",
    unreachable: "Aucun modèle n'était joignable pour le planifier. Dis-le-moi et je réessaie.",
    unusable: "Le plan obtenu n'est pas utilisable. Dis-le-moi et je réessaie.",
    noMessage: "Il n'y a encore rien à construire dans cette conversation. Dis-moi ce que tu aimerais avoir.",
    startSmall: 'Je ne sais pas bien ce que tu as en tête, alors je commencerais par une simple liste de tâches.',
    noDescription:
      "Il n'y a pas encore de description dans cette conversation. Dis-moi ce que tu aimerais avoir, et je te montre d'abord ce que j'ai compris.",
    planReady: 'Le plan est prêt.',
    hereIsPlan: 'Voici le plan.',
    noPlan: "Il n'y a pas encore de plan dans cette conversation. Dis-moi ce que tu aimerais avoir, et j'en fais un.",
    notPlannedYet: "Il n'y a pas encore de plan. Dis-moi d'abord si j'ai bien compris, et je le fais.",
    // French sets a space before the colon. It is part of the text here and should survive an
    // edit.
    filesOf: (name) => `Voici les fichiers (${name || 'ton app'}) :`,
    shallChange: 'Je change quelque chose ?',
    nothingYet: "Il n'y a encore rien à construire. Dis-moi ce que tu aimerais avoir, et je te montre d'abord le plan.",
    isBuilt: "C'est déjà construit. Dis-moi ce que tu veux changer.",
    queued: "Je construis autre chose en ce moment. Ton projet est en file d'attente et commence juste après.",
    skipped: 'Ce que tu avais mis en attente est suspendu dans cette conversation. Je passe au suivant.',
    notClear:
      "Je n'ai pas commencé, car je n'étais pas sûr que je devais construire. Redis « construis-le » et je pars du plan montré.",
    specChanged:
      "Ta description a changé depuis le plan, alors je n'ai pas construit l'ancien. Redis-moi ce que tu aimerais avoir, et j'en fais un nouveau.",
    notRedrawn:
      "Ta description a changé depuis le plan, et je n'ai pas pu faire le nouveau pour le moment. Dis-le-moi et je réessaie.",
    redrawn: "Tu as changé d'avis depuis le plan, alors j'en ai fait un nouveau.",
    // `1 fichier` and `3 fichiers`: only the noun changes, the number comes in unformatted.
    files: (count) => `${count} ${count === 1 ? 'fichier' : 'fichiers'}`,
    fromYou: "Voici ce que tu m'as dit :",
    more: (count) => `et ${count} de plus`,
    myChoice: (what) => `Je choisis moi-même, sauf avis contraire : ${what}.`,
    // The space before the colon is kept here too, between the opening words and the path.
    leftOut: (path, why) => `Laissé de côté : ${path} (${why})`,
    noReason: "tu ne l'as pas demandé",
    // `en` goes before the names of programming languages without an article, so the bare name is
    // enough.
    convert: (language) => `Tu veux que je convertisse ce projet en ${language}, ou c'était une simple question ?`,
    convertsTo: 'Ici, je peux convertir un projet en Python, JavaScript ou TypeScript.',
    buildRuns: "Une construction est en cours dans cette conversation. Attends d'abord qu'elle soit finie.",
    zipGone: "Le ZIP n'est plus sur cet appareil. Joins-le de nouveau et je continue avec.",
    planning: 'Je planifie les fichiers…',
    looking: "Je cherche ce qu'il faut changer…",
    notChanged: "Aucun modèle n'était joignable, alors rien n'a changé. Redis-le-moi.",
    waits: 'Ce que tu as envoyé entre-temps attend que ce soit terminé.',
    wasClosed: "C'était encore en construction quand l'app a été fermée.",
    noFiles: "Il n'en est sorti aucune liste de fichiers. Dis-le autrement, ou nomme les fichiers.",
    tries: 'Je réessaie.',
    isAtWork: "C'est encore en construction.",
    isOver: 'Celui-là ne peut plus continuer. Dis-moi ce que tu aimerais avoir, et je refais un plan.',
    leftAtThat: "D'accord, j'en reste là. Ce qui est écrit est conservé.",
    outOfSight: "C'est masqué. Les fichiers sont conservés.",
    hereAgain: 'Le revoici.',
    stopToUndo: "C'est encore en construction. Arrête-la d'abord, et je pourrai annuler.",
    unfinishedUndone: "La modification qui n'était pas terminée est annulée.",
    // The guillemets have spaces inside, as French wants them, unlike those in the Spanish and
    // Italian sets.
    gone: (name, isOnline) =>
      `C'est annulé. Dis « ouvre ${name || 'mon app'} » si tu veux le retrouver.${isOnline ? ' Sa page en ligne disparaît dès que son serveur est joignable.' : ''}`,
  },
  it: {
    describe: 'Dimmi pure del tuo progetto. Non comincio a costruire niente finché non hai finito di spiegare.',
    noted:
      'Annotato. Ho salvato la descrizione e non ho ancora costruito niente. Continua pure, oppure di’ «costruiscilo» quando vuoi.',
    declined:
      'Va bene, non lo costruisco. Dimmi che cosa deve cambiare, oppure di’ «costruiscilo» se vuoi comunque questo piano.',
    stopped:
      'Fermato, non si costruisce più niente. La tua descrizione resta salvata qui. Di’ «costruiscilo» quando devo cominciare.',
    nothingBuilds: 'Adesso non si sta costruendo niente.',
    leftQueue: 'Il tuo progetto non aspetta più il suo turno. Di’ «costruiscilo» se lo vuoi comunque.',
    nothingRuns: 'Adesso non c’è niente in corso.',
    jobStopped: 'Fermato. Il progetto e i suoi file restano salvati qui.',
    unreachable: 'Adesso nessun modello era raggiungibile per pianificarlo. Dimmelo e riprovo.',
    unusable: 'Il piano che ne è uscito non è utilizzabile. Dimmelo e riprovo.',
    noMessage: 'In questa chat non c’è ancora niente da costruire. Dimmi che cosa ti piacerebbe avere.',
    startSmall: 'Non so bene che cosa hai in mente, quindi comincerei con una semplice lista di attività.',
    noDescription:
      'In questa chat non c’è ancora una descrizione. Dimmi che cosa ti piacerebbe avere e prima ti mostro che cosa ho capito.',
    planReady: 'Il piano è pronto.',
    hereIsPlan: 'Ecco il piano.',
    noPlan: 'In questa chat non c’è ancora un piano. Dimmi che cosa ti piacerebbe avere e ne faccio uno.',
    notPlannedYet: 'Il piano non c’è ancora. Dimmi prima se ho capito bene e lo faccio.',
    // The article is part of the fallback, `la tua app`, so that a real name can stand there
    // without one.
    filesOf: (name) => `Questi sono i file (${name || 'la tua app'}):`,
    shallChange: 'Cambio qualcosa?',
    nothingYet: 'Non c’è ancora niente da costruire. Dimmi che cosa ti piacerebbe avere e prima ti mostro il piano.',
    isBuilt: 'È già costruito. Dimmi che cosa vuoi cambiare.',
    queued: 'Adesso sto costruendo altro. Il tuo progetto è in coda e comincia subito dopo.',
    skipped: 'Quello che avevi messo in coda è in attesa in questa chat. Passo al prossimo.',
    notClear:
      'Non ho cominciato perché non mi era chiaro se dovevo costruirlo. Di’ ancora «costruiscilo» e parto dal piano che ti ho mostrato.',
    specChanged:
      'La tua descrizione è cambiata dopo il piano, quindi non ho costruito quello vecchio. Dimmi ancora che cosa ti piacerebbe avere e ne faccio uno nuovo.',
    notRedrawn:
      'La tua descrizione è cambiata dopo il piano, e adesso non sono riuscito a fare quello nuovo. Dimmelo e riprovo.',
    redrawn: 'Hai cambiato quello che vuoi, quindi ho rifatto il piano.',
    // `file` is the same in singular and plural in Italian, so no case is needed for 1.
    files: (count) => `${count} file`,
    fromYou: 'Questo è quello che mi hai detto:',
    // The number comes last here: 7 gives `e altri 7`.
    more: (count) => `e altri ${count}`,
    myChoice: (what) => `Questo lo scelgo io, se non dici altro: ${what}.`,
    leftOut: (path, why) => `Lasciato fuori: ${path} (${why})`,
    noReason: 'non l’hai chiesto',
    convert: (language) => `Vuoi che converta questo progetto in ${language}, o era solo una domanda?`,
    convertsTo: 'Qui posso convertire un progetto in Python, JavaScript o TypeScript.',
    buildRuns: 'In questa chat si sta costruendo qualcosa. Aspetta prima che finisca.',
    zipGone: 'Lo ZIP non è più su questo dispositivo. Allegalo di nuovo e vado avanti.',
    planning: 'Pianifico i file…',
    looking: 'Cerco che cosa cambiare…',
    notChanged: 'Adesso nessun modello era raggiungibile, quindi non è cambiato niente. Dimmelo ancora una volta.',
    waits: 'Quello che hai mandato nel frattempo aspetta che questo sia finito.',
    wasClosed: 'Era ancora in costruzione quando l’app è stata chiusa.',
    noFiles: 'Non ne è uscito nessun elenco di file. Dillo con altre parole o nomina i file.',
    tries: 'Riprovo.',
    isAtWork: 'Lo sto ancora costruendo.',
    isOver: 'Quello non può più andare avanti. Dimmi che cosa ti piacerebbe avere e rifaccio il piano.',
    leftAtThat: 'Va bene, lo lascio così. Quello che è scritto resta.',
    outOfSight: 'È nascosto. I file restano.',
    hereAgain: 'Eccolo di nuovo.',
    stopToUndo: 'Lo sto ancora costruendo. Prima fermalo, poi posso annullarlo.',
    unfinishedUndone: 'La modifica non finita è annullata.',
    // The fallback again has its article, so the user is told to say `apri la mia app`.
    gone: (name, isOnline) =>
      `Annullato. Di’ «apri ${name || 'la mia app'}» se lo rivuoi.${isOnline ? ' La sua pagina online sparisce appena il suo server è raggiungibile.' : ''}`,
  },
  pt: {
    describe: 'Pode contar o seu projeto. Não começo a construir nada antes de você terminar de explicar.',
    noted:
      'Anotado. Salvei a descrição e ainda não construí nada. Continue contando, ou diga “construa” quando quiser.',
    declined: 'Certo, não vou construir. Diga o que deve mudar, ou diga “construa” se quiser este plano mesmo assim.',
    stopped:
      'Parado, nada mais está sendo construído. A sua descrição continua salva aqui. Diga “construa” quando eu puder começar.',
    nothingBuilds: 'Nada está sendo construído agora.',
    leftQueue: 'O seu projeto não espera mais a vez. Diga “construa” se quiser mesmo assim.',
    nothingRuns: 'Não há nada em andamento agora.',
    jobStopped: 'Parado. O projeto e os arquivos continuam salvos aqui.',
    unreachable: 'Nenhum modelo estava acessível para planejar isso agora. Avise e eu tento de novo.',
    unusable: 'O plano que veio não serve. Avise e eu tento de novo.',
    noMessage: 'Nesta conversa ainda não há nada para construir. Diga o que você gostaria de ter.',
    startSmall: 'Não sei bem o que você tem em mente, então eu começaria com uma lista de tarefas simples.',
    noDescription:
      'Nesta conversa ainda não há uma descrição. Diga o que você gostaria de ter e primeiro mostro o que entendi.',
    planReady: 'O plano está pronto.',
    hereIsPlan: 'Aqui está o plano.',
    noPlan: 'Nesta conversa ainda não há um plano. Diga o que você gostaria de ter e eu faço um.',
    notPlannedYet: 'Ainda não há plano. Diga primeiro se entendi bem e eu faço.',
    // Without a name the brackets hold `seu app`, from the builder's side; `gone` has `meu app`,
    // from the user's.
    filesOf: (name) => `Estes são os arquivos (${name || 'seu app'}):`,
    shallChange: 'Devo mudar alguma coisa?',
    nothingYet: 'Ainda não há nada para construir. Diga o que você gostaria de ter e primeiro mostro o plano.',
    isBuilt: 'Já está construído. Diga o que você quer mudar.',
    queued: 'Estou construindo outra coisa agora. O seu está na fila e começa logo depois.',
    skipped: 'O que você tinha na fila está em espera nesta conversa. Passo para o próximo.',
    notClear:
      'Não comecei porque não ficou claro se eu devia construir. Diga de novo “construa” e eu parto do plano que mostrei.',
    specChanged:
      'A sua descrição mudou depois do plano, então não construí o antigo. Diga de novo o que você gostaria de ter e eu faço um novo.',
    notRedrawn: 'A sua descrição mudou depois do plano, e agora não consegui fazer o novo. Avise e eu tento de novo.',
    redrawn: 'Você mudou o que quer, então refiz o plano.',
    // `1 arquivo`, and `arquivos` for any other count.
    files: (count) => `${count} ${count === 1 ? 'arquivo' : 'arquivos'}`,
    fromYou: 'Isto é o que você me disse:',
    // The word for more comes before the number, so 7 gives `e mais 7`.
    more: (count) => `e mais ${count}`,
    myChoice: (what) => `Isto eu mesmo escolho, se você não disser outra coisa: ${what}.`,
    leftOut: (path, why) => `Deixado de fora: ${path} (${why})`,
    noReason: 'você não pediu isso',
    convert: (language) => `Você quer que eu converta este projeto para ${language}, ou era só uma pergunta?`,
    convertsTo: 'Aqui posso converter um projeto para Python, JavaScript ou TypeScript.',
    buildRuns: 'Algo está sendo construído nesta conversa. Espere terminar primeiro.',
    zipGone: 'O ZIP não está mais neste aparelho. Anexe de novo e eu continuo com ele.',
    planning: 'Planejando os arquivos…',
    looking: 'Procurando o que mudar…',
    notChanged: 'Nenhum modelo estava acessível agora, então nada mudou. Diga mais uma vez.',
    waits: 'O que você enviou enquanto isso espera até isto terminar.',
    wasClosed: 'Ainda estava sendo construído quando o app foi fechado.',
    noFiles: 'Não saiu nenhuma lista de arquivos. Diga com outras palavras ou cite os arquivos.',
    tries: 'Vou tentar de novo.',
    isAtWork: 'Ainda estou construindo.',
    isOver: 'Esse não pode mais continuar. Diga o que você gostaria de ter e eu refaço o plano.',
    leftAtThat: 'Certo, deixo assim. O que está escrito fica guardado.',
    outOfSight: 'Está oculto. Os arquivos continuam guardados.',
    hereAgain: 'Aqui está de novo.',
    stopToUndo: 'Ainda estou construindo. Pare primeiro, e depois posso desfazer.',
    unfinishedUndone: 'A alteração que não terminou foi desfeita.',
    // Both sentences are complete, so the second can be left out without touching the first.
    gone: (name, isOnline) =>
      `Foi desfeito. Diga “abra ${name || 'meu app'}” se quiser de volta.${isOnline ? ' A página online some assim que o servidor dela estiver acessível.' : ''}`,
  },
  zh: {
    describe: '请说说你的项目。等你说完，我才会开始制作。',
    noted: '记下了。描述已保存，还没有开始制作。你可以继续说，准备好时告诉我“做吧”。',
    declined: '好的，我不做。告诉我哪里要改，或者还是想按这个计划，就说“做吧”。',
    stopped: '已停止，现在没有在制作。你的描述仍保存在这里，想开始时说“做吧”。',
    nothingBuilds: '现在没有在制作任何东西。',
    leftQueue: '你的项目不再排队。如果还是想要，就说“做吧”。',
    nothingRuns: '现在没有正在进行的工作。',
    jobStopped: '已停止。项目和文件仍保存在这里。',
    unreachable: '刚才连接不到可以做计划的模型。告诉我一声，我再试一次。',
    unusable: '得到的计划不能用。告诉我一声，我再试一次。',
    noMessage: '这个对话里还没有可以制作的内容。告诉我你想要什么。',
    startSmall: '我不太确定你想要什么，所以会先从一个简单的任务清单开始。',
    noDescription: '这个对话里还没有描述。告诉我你想要什么，我先给你看我的理解。',
    planReady: '计划做好了。',
    hereIsPlan: '这是计划。',
    noPlan: '这个对话里还没有计划。告诉我你想要什么，我来做一个。',
    notPlannedYet: '计划还没有做。先告诉我我理解得对不对，我再来做。',
    // Brackets and colon are the full-width Chinese forms and bring their own spacing, so no
    // blanks stand around them.
    filesOf: (name) => `这些是文件（${name || '你的应用'}）：`,
    shallChange: '要我改什么吗？',
    nothingYet: '还没有可以制作的东西。告诉我你想要什么，我先给你看计划。',
    isBuilt: '已经做好了。告诉我你想改什么。',
    queued: '我正在做另一个项目。你的已经排队，随后开始。',
    skipped: '你排队的项目在这个对话里暂停了，我先做下一个。',
    notClear: '我没有开始，因为不确定你是否要我做。再说一次“做吧”，我就按给你看过的计划开始。',
    specChanged: '给你看计划之后，你的描述变了，所以我没有按旧计划做。再告诉我一次你想要什么，我来做新的计划。',
    notRedrawn: '给你看计划之后，你的描述变了，而新的计划刚才没能做好。告诉我一声，我再试一次。',
    redrawn: '你的想法变了，所以我重新做了计划。',
    // Chinese nouns have no plural. The measure word `个` stands between number and noun for every
    // count.
    files: (count) => `${count} 个文件`,
    fromYou: '这些是你告诉我的：',
    // Counts with `项`, a word for items, so it suits points of a list better than `files` would.
    more: (count) => `还有 ${count} 项`,
    // The condition comes first and the choices last, followed by the Chinese full stop.
    myChoice: (what) => `如果你不另说，这些由我决定：${what}。`,
    leftOut: (path, why) => `未包含：${path}（${why}）`,
    noReason: '你没有提到它',
    // Blanks are set around the language because its name is in Latin letters. The other texts put
    // in here have none.
    convert: (language) => `要我把这个项目转换成 ${language} 吗，还是你只是问问？`,
    convertsTo: '这里可以把项目转换成 Python、JavaScript 或 TypeScript。',
    buildRuns: '这个对话里正在制作，请等它完成。',
    zipGone: 'ZIP 已不在这台设备上。请重新附上，我再继续。',
    planning: '正在规划文件…',
    looking: '正在查找要修改的地方…',
    notChanged: '刚才连接不到模型，所以什么都没有改。请再说一次。',
    waits: '你刚才发的内容会等到这次制作完成。',
    wasClosed: '应用关闭时，它还在制作中。',
    noFiles: '没有得出文件清单。请换个说法，或说出文件名。',
    tries: '我再试一次。',
    isAtWork: '还在制作中。',
    isOver: '那个不能继续了。告诉我你想要什么，我重新做计划。',
    leftAtThat: '好的，就到这里。已经写好的内容会保留。',
    outOfSight: '已隐藏，文件会保留。',
    hereAgain: '它又回来了。',
    stopToUndo: '还在制作中。请先停止，然后我才能撤销。',
    unfinishedUndone: '没有完成的修改已撤销。',
    // The second sentence follows without a space, as the Chinese full stop already sets it apart.
    gone: (name, isOnline) =>
      `已撤销。想找回来，就说“打开${name || '我的应用'}”。${isOnline ? '它的在线网页会在服务器可以连接后消失。' : ''}`,
  },
}

/** In the language that the user writes here. */
export function stageRepliesIn({ messages }: Pick<Chat, 'messages'>): StageReplies {
  // If no language can be told from the messages, or it has no set here, the answer is the English
  // one. A set is taken as a whole, so the sentences of one set never mix languages.
  return replies[latestTongue(messages) ?? ''] ?? english
}
