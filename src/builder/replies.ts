import type { Chat } from '#core/records'
import { latestTongue } from '#rules/language/languages'

/**
 * What every build says, in the languages in which it can be ordered without a model. Each name stands by itself, so that
 * no grammar is in its way.
 */
export interface Replies {
  understood: (wish: string) => string
  /** It came after the plan. */
  added: string
  shall: string
  /** The user's own words, once its button is pressed. */
  yes: string
  ready: (name: string) => string
  updated: (name: string) => string
  /** The model has given back what was there. */
  unchanged: (name: string) => string
  undone: string
  nothingToUndo: string
  isRunning: string
  goesOn: string
  /** For what was said while it is built. It may also have been a question how far it is. */
  waits: (written?: { done: number; all: number }) => string
  /** A correction, and the files that are still to be written. */
  takes: (files: string) => string
  allFiles: string
  unfinished: (name: string) => string
  /** Above the commands that start a program. */
  start: string
  tests: (command: string) => string
}

/** "A website for my bakery", as its user calls it, is one for theirs. */
const theirs = (name: string) => name.replace(/\b(?:my|our)\b/gi, 'your') || 'app'

const english: Replies = {
  understood: (wish) => `Got it: ${wish}.`,
  added: 'All right, that is in it now.',
  shall: 'Shall I build it?',
  yes: 'Yes, build it',
  ready: (name) => `Your ${theirs(name)} is ready.`,
  updated: (name) => `Your ${theirs(name)} is updated.`,
  unchanged: (name) =>
    `Nothing has changed in your ${theirs(name)}: what came back was the same as before. Say it in other words, and I’ll try again.`,
  undone: 'The last change is undone.',
  nothingToUndo: 'There is nothing left to undo in this chat.',
  isRunning: "That build is already running — I'll let you know when it's done.",
  goesOn: 'Going on where it stopped.',
  waits: (written) =>
    `The build is still running${written ? ` — ${written.done} of ${written.all} files are written` : ''}. This waits its turn, and I'll get to it as soon as the build is done.`,
  takes: (files) =>
    `Got it — I'll use that in what is still to be written: ${files}. If the other files need it too, tell me when the build is done.`,
  allFiles: 'all its files',
  unfinished: (name) => `Your ${theirs(name)} isn’t finished yet.`,
  start: 'Unzip the download, open a terminal in its folder, and type:',
  tests: (command) => `${command} runs its tests.`,
}

const replies: Readonly<Record<string, Replies>> = {
  en: english,
  de: {
    understood: (wish) => `Verstanden: ${wish}.`,
    added: 'Gut, das ist jetzt mit dabei.',
    shall: 'Soll ich das bauen?',
    yes: 'Ja, bau es',
    ready: (name) => `Fertig: ${name || 'deine App'}.`,
    updated: (name) => `Geändert: ${name || 'deine App'}.`,
    unchanged: (name) =>
      `Nichts geändert: ${name || 'deine App'}. Es kam dasselbe zurück wie vorher. Sag es mit anderen Worten, dann versuche ich es noch einmal.`,
    undone: 'Die letzte Änderung ist zurückgenommen.',
    nothingToUndo: 'In diesem Chat gibt es nichts mehr zurückzunehmen.',
    isRunning: 'Daran arbeite ich schon. Ich sage Bescheid, wenn es fertig ist.',
    goesOn: 'Ich mache da weiter, wo ich aufgehört habe.',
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
    understood: (wish) => `Compris : ${wish}.`,
    added: "Bien, c'est ajouté.",
    shall: 'Je le construis ?',
    yes: 'Oui, construis-le',
    ready: (name) => `C'est prêt : ${name || 'ton app'}.`,
    updated: (name) => `C'est modifié : ${name || 'ton app'}.`,
    unchanged: (name) =>
      `Rien de changé : ${name || 'ton app'}. Le résultat est le même qu'avant. Dis-le autrement et je réessaie.`,
    undone: 'La dernière modification est annulée.',
    nothingToUndo: "Il n'y a plus rien à annuler dans cette conversation.",
    isRunning: "C'est déjà en cours. Je te préviens quand c'est prêt.",
    goesOn: "Je reprends là où je m'étais arrêté.",
    waits: (written) =>
      `La construction est en cours${written ? ` (${written.done} fichiers écrits sur ${written.all})` : ''}. Je m'en occupe dès qu'elle est finie.`,
    takes: (files) =>
      `Bien, j'en tiens compte dans ce qui reste à écrire : ${files}. Si cela vaut aussi pour les autres fichiers, dis-le-moi quand c'est prêt.`,
    allFiles: 'tous les fichiers',
    unfinished: (name) => `Pas encore terminé : ${name || 'ton app'}.`,
    start: 'Décompresse le téléchargement, ouvre un terminal dans son dossier et tape :',
    tests: (command) => `${command} lance les tests.`,
  },
  zh: {
    understood: (wish) => `明白了：${wish}。`,
    added: '好的，已经加进去了。',
    shall: '要我做出来吗？',
    yes: '好，做吧',
    ready: (name) => `做好了：${name || '你的应用'}。`,
    updated: (name) => `改好了：${name || '你的应用'}。`,
    unchanged: (name) => `没有改动：${name || '你的应用'}。得到的内容和之前一样。请换个说法，我再试一次。`,
    undone: '已撤销上一次修改。',
    nothingToUndo: '这个对话里没有可以撤销的修改了。',
    isRunning: '已经在做了，完成后我会告诉你。',
    goesOn: '我从停下的地方继续。',
    waits: (written) =>
      `还在制作中${written ? `（已写好 ${written.done}/${written.all} 个文件）` : ''}。做完后我马上处理这件事。`,
    takes: (files) => `好的，还没写的文件会照此处理：${files}。如果其他文件也需要，请在做完后告诉我。`,
    allFiles: '所有文件',
    unfinished: (name) => `还没有完成：${name || '你的应用'}。`,
    start: '解压下载的文件，在该文件夹中打开终端，然后输入：',
    tests: (command) => `${command} 会运行测试。`,
  },
}

export const yesLabels: readonly string[] = Object.values(replies).map(({ yes }) => yes)

/** In the language that the user writes here. */
export function repliesIn({ messages }: Pick<Chat, 'messages'>): Replies {
  return replies[latestTongue(messages) ?? ''] ?? english
}
