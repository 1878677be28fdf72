/*
 * Holds the fixed lines that a build says to its user, in seven languages, and picks the set that
 * fits a chat. `repliesIn` chooses by the language found in the chat's messages and falls back to
 * English where no set fits. The sets are also read the other way round: the label lists gather
 * what a pressed button sends, and `asked` recognises an earlier question by its exact text.
 * Wording is therefore data that gets compared, so after a label or question is reworded, messages
 * with the old words no longer match.
 */
import type { Chat } from '#core/records'
import { latestTongue } from '#rules/language/languages'

/**
 * The words quoted here must be ones that the command parser takes as the end of a hold. If they
 * are changed on one side only, the user is told to say something that does nothing.
 */
export const BUILD_HOLD = "Holding — nothing builds in this chat until you say 'start building'."

/**
 * What every build says, in the languages in which it can be ordered without a model. Each name stands by itself, so that
 * no grammar is in its way. What is said on the way there is in `stage-replies.ts`, of its files in `file-replies.ts`.
 */
export interface Replies {
  /**
   * The template adds the closing full stop itself, so the wish is passed without one: "calendar
   * app" becomes "Got it: calendar app."
   */
  understood: (wish: string) => string
  /** It came after the plan. */
  added: string
  /**
   * The question that `yes` answers. The two are worded as a pair in each language, so change them
   * together.
   */
  shall: string
  /** The user's own words, once its button is pressed. */
  yes: string
  /** The same where no plan was shown with the question. */
  confirm: string
  /**
   * Asks for the plan and not yet for the build, but it counts among `yesLabels` like the two
   * above.
   */
  finish: string
  /** For a description that says nothing yet. */
  whatFor: string
  /** For a question that reads like an order. */
  couldBuild: string
  /**
   * Quotes the words that end the hold in the same language, such as "bau es" in the German set. A
   * new language needs its own words there, and the command parser has to know them.
   */
  hold: string
  /** On the buttons of a build that has stopped. Pressing one says it. */
  tryAgain: string
  /**
   * Goes on with a stopped build, where `tryAgain` repeats what failed. The two are gathered in
   * separate lists below, because they lead to different orders.
   */
  goOn: string
  /**
   * The name may be empty. Each set then puts in its own word for an app, so callers need no
   * fallback of their own.
   */
  ready: (name: string) => string
  updated: (name: string) => string
  /** The model has given back what was there. */
  unchanged: (name: string) => string
  /**
   * For an undo that took something back; the next one is for an undo that found nothing left.
   */
  undone: string
  nothingToUndo: string
  /**
   * Answers an order for a build that is already under way, so that the user doesn't expect a
   * second one.
   */
  isRunning: string
  goesOn: string
  /** For what was said while it is built. It may also have been a question how far it is. */
  waits: (written?: { done: number; all: number }) => string
  /** A correction, and the files that are still to be written. */
  takes: (files: string) => string
  /**
   * A fragment without a capital or a full stop, so it has to stand inside another sentence and
   * can't be a message by itself.
   */
  allFiles: string
  /**
   * Only the opening of what is said about such a build. The reasons, such as the file that
   * failed, follow it after a blank line.
   */
  unfinished: (name: string) => string
  /** Above the commands that start a program. */
  start: string
  /**
   * The command is put in as it comes and opens the sentence, so it must be the bare command with
   * no full stop.
   */
  tests: (command: string) => string
}

/** "A website for my bakery", as its user calls it, is one for theirs. */
const theirs = (name: string) => name.replace(/\b(?:my|our)\b/gi, 'your') || 'app'

/**
 * Stands apart from the table because `repliesIn` also needs it as the fallback. It is the one set
 * that works the name into a sentence after "Your", which is why it alone sends names through
 * `theirs`.
 */
const english: Replies = {
  understood: (wish) => `Got it: ${wish}.`,
  added: 'All right, that is in it now.',
  shall: 'Shall I build it?',
  yes: 'Yes, build it',
  confirm: "Yes, that's what I want",
  finish: 'Draw up the plan',
  whatFor:
    'Got it — I want to build this for you. What should it do? Tell me in your own words — what it is for, and one thing it should do.',
  couldBuild: 'That sounds like something I could build — did you want me to build it, or were you asking about it?',
  hold: BUILD_HOLD,
  tryAgain: 'Try again',
  goOn: 'Continue',
  // "website for my bakery" gives "Your website for your bakery is ready.", and an empty name
  // gives "Your app is ready."
  ready: (name) => `Your ${theirs(name)} is ready.`,
  updated: (name) => `Your ${theirs(name)} is updated.`,
  // Tells the user to rephrase, since the same words have just brought back the same files.
  unchanged: (name) =>
    `Nothing has changed in your ${theirs(name)}: what came back was the same as before. Say it in other words, and I’ll try again.`,
  undone: 'The last change is undone.',
  nothingToUndo: 'There is nothing left to undo in this chat.',
  isRunning: "That build is already running — I'll let you know when it's done.",
  goesOn: 'Going on where it stopped.',
  // The test is on the object and not on its numbers, so `{ done: 0, all: 5 }` still says "0 of 5
  // files are written". Without the object the clause goes, and the sentence closes right after
  // "running".
  waits: (written) =>
    `The build is still running${written ? ` — ${written.done} of ${written.all} files are written` : ''}. This waits its turn, and I'll get to it as soon as the build is done.`,
  // Takes the files as one text that is already joined, and promises the correction for those
  // files alone. The second sentence is needed because files that are already written don't get
  // it.
  takes: (files) =>
    `Got it — I'll use that in what is still to be written: ${files}. If the other files need it too, tell me when the build is done.`,
  allFiles: 'all its files',
  unfinished: (name) => `Your ${theirs(name)} isn’t finished yet.`,
  start: 'Unzip the download, open a terminal in its folder, and type:',
  tests: (command) => `${command} runs its tests.`,
}

/**
 * The keys are the codes that `latestTongue` gives. No member of `Replies` is optional, so a
 * language with a missing line doesn't compile. A new entry also reaches the label lists and
 * `asked` without further work, since they go over all the values.
 */
const replies: Readonly<Record<string, Replies>> = {
  en: english,
  de: {
    understood: (wish) => `Verstanden: ${wish}.`,
    added: 'Gut, das ist jetzt mit dabei.',
    shall: 'Soll ich das bauen?',
    yes: 'Ja, bau es',
    confirm: 'Ja, genau das will ich',
    finish: 'Mach den Plan',
    whatFor:
      'Verstanden, das baue ich gern für dich. Was soll es können? Sag mir mit deinen Worten, wofür es ist, und eine Sache, die es tun soll.',
    couldBuild: 'Das könnte ich bauen. Soll ich, oder war das nur eine Frage?',
    hold: 'Ich warte. In diesem Chat wird nichts gebaut, bis du „bau es“ sagst.',
    tryAgain: 'Noch einmal versuchen',
    goOn: 'Weiter',
    // `||` and not `??`, because a name can be an empty text as well: `''` gives "Fertig: deine
    // App."
    ready: (name) => `Fertig: ${name || 'deine App'}.`,
    updated: (name) => `Geändert: ${name || 'deine App'}.`,
    unchanged: (name) =>
      `Nichts geändert: ${name || 'deine App'}. Es kam dasselbe zurück wie vorher. Sag es mit anderen Worten, dann versuche ich es noch einmal.`,
    undone: 'Die letzte Änderung ist zurückgenommen.',
    nothingToUndo: 'In diesem Chat gibt es nichts mehr zurückzunehmen.',
    isRunning: 'Daran arbeite ich schon. Ich sage Bescheid, wenn es fertig ist.',
    goesOn: 'Ich mache da weiter, wo ich aufgehört habe.',
    // The count stands in brackets, so the sentence is whole with or without it: `{ done: 3, all:
    // 8 }` adds "(3 von 8 Dateien sind geschrieben)".
    waits: (written) =>
      `Ich baue noch${written ? ` (${written.done} von ${written.all} Dateien sind geschrieben)` : ''}. Danach kümmere ich mich gleich darum.`,
    takes: (files) =>
      `Gut, das berücksichtige ich in allem, was noch zu schreiben ist: ${files}. Wenn es auch für die anderen Dateien gilt, sag es mir, sobald ich fertig bin.`,
    allFiles: 'alle Dateien',
    unfinished: (name) => `Noch nicht fertig: ${name || 'deine App'}.`,
    start: 'Entpacke den Download, öffne ein Terminal in seinem Ordner und gib ein:',
    tests: (command) => `${command} startet die Tests.`,
  },
  es: {
    understood: (wish) => `Entendido: ${wish}.`,
    added: 'Bien, ya está incluido.',
    shall: '¿Lo construyo?',
    yes: 'Sí, constrúyelo',
    confirm: 'Sí, eso es lo que quiero',
    finish: 'Haz el plan',
    whatFor:
      'Entendido, te lo construyo con gusto. ¿Qué debe hacer? Dime con tus palabras para qué es y una cosa que deba hacer.',
    couldBuild: 'Eso lo podría construir. ¿Quieres que lo haga, o era solo una pregunta?',
    hold: 'En espera: en este chat no se construye nada hasta que digas «constrúyelo».',
    tryAgain: 'Intentarlo otra vez',
    goOn: 'Continuar',
    // The name is shown just as the user wrote it. Words like "mi" are not turned round, which the
    // place after the colon makes bearable.
    ready: (name) => `Listo: ${name || 'tu app'}.`,
    updated: (name) => `Cambiado: ${name || 'tu app'}.`,
    unchanged: (name) =>
      `Sin cambios: ${name || 'tu app'}. Ha vuelto lo mismo que antes. Dilo con otras palabras y lo intento otra vez.`,
    undone: 'El último cambio está deshecho.',
    nothingToUndo: 'En este chat ya no queda nada que deshacer.',
    isRunning: 'Ya estoy en ello. Te aviso cuando esté listo.',
    goesOn: 'Sigo donde lo dejé.',
    waits: (written) =>
      `Todavía lo estoy construyendo${written ? ` (${written.done} de ${written.all} archivos escritos)` : ''}. Me ocupo de esto en cuanto termine.`,
    takes: (files) =>
      `Bien, lo tendré en cuenta en lo que falta por escribir: ${files}. Si también vale para los demás archivos, dímelo cuando termine.`,
    allFiles: 'todos los archivos',
    unfinished: (name) => `Aún sin terminar: ${name || 'tu app'}.`,
    start: 'Descomprime la descarga, abre una terminal en su carpeta y escribe:',
    tests: (command) => `${command} ejecuta las pruebas.`,
  },
  fr: {
    // French sets a space before the colon and the question mark, here and in the lines below.
    // Keep it when editing, above all in the two questions that are compared letter by letter.
    understood: (wish) => `Compris : ${wish}.`,
    added: "Bien, c'est ajouté.",
    shall: 'Je le construis ?',
    yes: 'Oui, construis-le',
    confirm: "Oui, c'est ce que je veux",
    finish: 'Fais le plan',
    whatFor:
      "Compris, je le construis volontiers pour toi. Que doit-il faire ? Dis-moi avec tes mots à quoi il sert, et une chose qu'il doit faire.",
    couldBuild: "Ça, je pourrais le construire. Tu veux que je le fasse, ou c'était une simple question ?",
    hold: "En attente : rien n'est construit dans cette conversation avant que tu dises « construis-le ».",
    tryAgain: 'Réessayer',
    goOn: 'Continuer',
    ready: (name) => `C'est prêt : ${name || 'ton app'}.`,
    updated: (name) => `C'est modifié : ${name || 'ton app'}.`,
    unchanged: (name) =>
      `Rien de changé : ${name || 'ton app'}. Le résultat est le même qu'avant. Dis-le autrement et je réessaie.`,
    undone: 'La dernière modification est annulée.',
    nothingToUndo: "Il n'y a plus rien à annuler dans cette conversation.",
    isRunning: "C'est déjà en cours. Je te préviens quand c'est prêt.",
    goesOn: "Je reprends là où je m'étais arrêté.",
    // Here the written files come first and the total last, as in "3 fichiers écrits sur 8". The
    // numbers are named fields so that each language can order them as it needs.
    waits: (written) =>
      `La construction est en cours${written ? ` (${written.done} fichiers écrits sur ${written.all})` : ''}. Je m'en occupe dès qu'elle est finie.`,
    takes: (files) =>
      `Bien, j'en tiens compte dans ce qui reste à écrire : ${files}. Si cela vaut aussi pour les autres fichiers, dis-le-moi quand c'est prêt.`,
    allFiles: 'tous les fichiers',
    unfinished: (name) => `Pas encore terminé : ${name || 'ton app'}.`,
    start: 'Décompresse le téléchargement, ouvre un terminal dans son dossier et tape :',
    tests: (command) => `${command} lance les tests.`,
  },
  it: {
    understood: (wish) => `Capito: ${wish}.`,
    added: 'Bene, ora c’è anche questo.',
    shall: 'Lo costruisco?',
    yes: 'Sì, costruiscilo',
    confirm: 'Sì, è quello che voglio',
    finish: 'Fai il piano',
    whatFor:
      'Capito, te lo costruisco volentieri. Che cosa deve fare? Dimmi con parole tue a che cosa serve e una cosa che deve fare.',
    couldBuild: 'Questo potrei costruirlo. Vuoi che lo faccia, o era solo una domanda?',
    hold: 'In attesa: in questa chat non si costruisce niente finché non dici «costruiscilo».',
    tryAgain: 'Riprova',
    goOn: 'Continua',
    ready: (name) => `Pronto: ${name || 'la tua app'}.`,
    updated: (name) => `Modificato: ${name || 'la tua app'}.`,
    unchanged: (name) =>
      `Nessuna modifica: ${name || 'la tua app'}. Il risultato è uguale a prima. Dillo con altre parole e riprovo.`,
    undone: 'L’ultima modifica è annullata.',
    nothingToUndo: 'In questa chat non c’è più niente da annullare.',
    isRunning: 'Ci sto già lavorando. Ti avviso quando è pronto.',
    goesOn: 'Riprendo da dove mi ero fermato.',
    // Same order as in French, with the total at the end: "3 file scritti su 8".
    waits: (written) =>
      `Lo sto ancora costruendo${written ? ` (${written.done} file scritti su ${written.all})` : ''}. Me ne occupo appena ho finito.`,
    takes: (files) =>
      `Bene, ne tengo conto in quello che resta da scrivere: ${files}. Se vale anche per gli altri file, dimmelo quando ho finito.`,
    allFiles: 'tutti i file',
    unfinished: (name) => `Non ancora finito: ${name || 'la tua app'}.`,
    start: 'Decomprimi il download, apri un terminale nella sua cartella e scrivi:',
    tests: (command) => `${command} esegue i test.`,
  },
  pt: {
    understood: (wish) => `Entendi: ${wish}.`,
    added: 'Certo, isso já está incluído.',
    shall: 'Posso construir?',
    yes: 'Sim, construa',
    confirm: 'Sim, é isso que eu quero',
    finish: 'Faça o plano',
    whatFor:
      'Entendi, faço isso para você com prazer. O que ele deve fazer? Diga com suas palavras para que serve e uma coisa que ele deve fazer.',
    couldBuild: 'Isso eu poderia construir. Você quer que eu faça, ou era só uma pergunta?',
    hold: 'Em espera: nada é construído nesta conversa até você dizer “construa”.',
    tryAgain: 'Tentar de novo',
    goOn: 'Continuar',
    ready: (name) => `Pronto: ${name || 'seu app'}.`,
    updated: (name) => `Alterado: ${name || 'seu app'}.`,
    unchanged: (name) =>
      `Nada mudou: ${name || 'seu app'}. O resultado é o mesmo de antes. Diga com outras palavras e eu tento de novo.`,
    undone: 'A última alteração foi desfeita.',
    nothingToUndo: 'Nesta conversa não há mais nada para desfazer.',
    isRunning: 'Já estou trabalhando nisso. Aviso você quando estiver pronto.',
    goesOn: 'Continuo de onde parei.',
    waits: (written) =>
      `Ainda estou construindo${written ? ` (${written.done} de ${written.all} arquivos escritos)` : ''}. Cuido disso assim que terminar.`,
    takes: (files) =>
      `Certo, levo isso em conta no que falta escrever: ${files}. Se valer também para os outros arquivos, diga quando eu terminar.`,
    allFiles: 'todos os arquivos',
    unfinished: (name) => `Ainda não terminado: ${name || 'seu app'}.`,
    start: 'Descompacte o download, abra um terminal na pasta dele e digite:',
    tests: (command) => `${command} executa os testes.`,
  },
  zh: {
    // The punctuation is full-width and belongs to the template, so a wish that brings its own
    // final mark would show two.
    understood: (wish) => `明白了：${wish}。`,
    added: '好的，已经加进去了。',
    shall: '要我做出来吗？',
    yes: '好，做吧',
    confirm: '对，这就是我想要的',
    finish: '做计划吧',
    whatFor: '明白了，我很乐意为你做。它要做什么？用你自己的话告诉我它的用途，以及它要能做的一件事。',
    couldBuild: '这个我可以做出来。要我做吗，还是你只是问问？',
    hold: '暂停中：在你说“做吧”之前，这个对话里不会制作任何东西。',
    tryAgain: '再试一次',
    goOn: '继续',
    ready: (name) => `做好了：${name || '你的应用'}。`,
    updated: (name) => `改好了：${name || '你的应用'}。`,
    unchanged: (name) => `没有改动：${name || '你的应用'}。得到的内容和之前一样。请换个说法，我再试一次。`,
    undone: '已撤销上一次修改。',
    nothingToUndo: '这个对话里没有可以撤销的修改了。',
    isRunning: '已经在做了，完成后我会告诉你。',
    goesOn: '我从停下的地方继续。',
    // Uses the short form with a slash, written files first: `{ done: 3, all: 8 }` gives "3/8".
    waits: (written) =>
      `还在制作中${written ? `（已写好 ${written.done}/${written.all} 个文件）` : ''}。做完后我马上处理这件事。`,
    takes: (files) => `好的，还没写的文件会照此处理：${files}。如果其他文件也需要，请在做完后告诉我。`,
    allFiles: '所有文件',
    unfinished: (name) => `还没有完成：${name || '你的应用'}。`,
    start: '解压下载的文件，在该文件夹中打开终端，然后输入：',
    tests: (command) => `${command} 会运行测试。`,
  },
}

/** What the buttons of a question say, in each language: pressing one sends it. */
export const yesLabels: readonly string[] = Object.values(replies).flatMap(({ yes, confirm, finish }) => [
  yes,
  confirm,
  finish,
])
/**
 * One label for each language, in the order of the table. They are the bare texts, so a comparison
 * has to allow for any other way in which a user may type them.
 */
export const retryLabels: readonly string[] = Object.values(replies).map(({ tryAgain }) => tryAgain)
/**
 * Spanish and Portuguese share "Continuar", so this has seven entries but six different texts.
 * That does no harm to a search for a label, but the label alone doesn't tell the language.
 */
export const goOnLabels: readonly string[] = Object.values(replies).map(({ goOn }) => goOn)

/** Whether a message of ours was this question, in whatever language it was asked. */
export function asked(question: 'whatFor' | 'couldBuild', said: string | undefined): boolean {
  // The whole message must be equal, so a question with anything added to it isn't recognised. An
  // undefined `said` gives false, since each set has a text for both questions. All languages are
  // tried because the user may have changed language since it was asked.
  return Object.values(replies).some((words) => words[question] === said)
}

/** In the language that the user writes here. */
export function repliesIn({ messages }: Pick<Chat, 'messages'>): Replies {
  // The language is worked out anew on each call, so the answers follow a user who switches in the
  // middle of a chat. English steps in both when no language is found and when the one found has
  // no entry.
  return replies[latestTongue(messages) ?? ''] ?? english
}
