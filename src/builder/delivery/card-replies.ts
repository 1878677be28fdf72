/*
 * Holds the texts of a build's card in several languages, one full set for each, and picks the set
 * by the language of the chat. Texts that depend on a name, a path, a count or a time are
 * functions, so each language can order its words in its own way. `barOf` and `stepOf` in the
 * card's own code choose the member that fits the state of the job and fill it in. No set is
 * patched with English piece by piece: a chat gets one set as a whole.
 */
import type { WorkKind } from '#builder/job-record'
import type { Chat } from '#core/records'
import { latestTongue } from '#rules/language/languages'

/** What the card of a build says while it is at work. `path` may be empty. */
export interface CardReplies {
  builds: (name: string) => string
  /**
   * Stands in for `builds` when the job has an `iterateRequest`. Both get an empty name when the
   * project has none, and then speak of "your app".
   */
  changes: (name: string) => string
  /**
   * The numbers come from `countsOf`, where a path planned twice counts once: five entries with
   * one repeated, three of them written, read "3/4 files". With nothing planned the bar leaves
   * this out.
   */
  files: (done: number, total: number) => string
  plans: string
  /**
   * Has no wording for an empty path, since `stepOf` calls it only when there is a current file.
   */
  writes: (path: string) => string
  /**
   * Also the text for a verifying job whose phase has no entry of its own in `phases`.
   */
  checks: (path: string) => string
  compiles: (path: string) => string
  fixes: (path: string) => string
  /**
   * This text and the three after it belong to phases that look at the build as a whole, so the
   * current file is not passed on to them.
   */
  references: string
  compares: string
  triesPage: string
  triesProgram: string
  /**
   * Said while the status is already `done`; the bar then drops the file count, but still runs the
   * time.
   */
  finishes: string
  /**
   * What remains for a status other than planning, building, verifying or done, as long as the job
   * has no notice of its own.
   */
  starts: string
  /**
   * Once nothing is active any more, a job in `error` shows this alone, without count or time.
   */
  notPlanned: string
  /**
   * The bar puts the file count and the time behind it, parted by " · ", and leaves out whichever
   * is empty.
   */
  stopped: string
  stop: string
  window: string
  /** How it has ended, and how long that took. */
  took: Readonly<Record<'done' | 'stopped' | 'failed', (time: string) => string>>
  /**
   * Typed by `WorkKind`, so a new kind of work doesn't compile until every language has a word for
   * it.
   */
  works: Readonly<Record<WorkKind, string>>
  calls: (count: number) => string
}

/**
 * The set for a chat whose language has no entry below, and the default of `barOf`. A new member
 * of `CardReplies` has to be added here and in each language, as none is optional.
 */
export const english: CardReplies = {
  builds: (name) => `Building your ${name || 'app'}`,
  changes: (name) => `Changing your ${name || 'app'}`,
  files: (done, total) => `${done}/${total} files`,
  plans: 'Planning the files…',
  writes: (path) => `Writing ${path}…`,
  checks: (path) => `Checking ${path || 'files'}…`,
  compiles: (path) => `Compiling ${path || 'documents'}…`,
  fixes: (path) => `Fixing ${path || 'files'}…`,
  references: 'Checking references…',
  compares: 'Checking the build against what you asked for…',
  triesPage: 'Testing the finished page…',
  triesProgram: 'Starting the finished program in a sandbox…',
  finishes: 'Putting it together…',
  starts: 'Starting…',
  notPlanned: 'It could not be planned',
  stopped: 'Stopped',
  stop: 'Stop',
  window: 'Open in a window',
  took: {
    done: (time) => `Completed in ${time}`,
    stopped: (time) => `Stopped after ${time}`,
    failed: (time) => `Failed after ${time}`,
  },
  works: {
    thinking: 'Planning',
    editing: 'Writing files',
    analyzing: 'Sorting out problems',
    commands: 'Running commands',
    verifying: 'Checking',
  },
  // Only 1 takes the singular, so none at all reads "0 model calls".
  calls: (count) => `${count} model ${count === 1 ? 'call' : 'calls'}`,
}

const replies: Readonly<Record<string, CardReplies>> = {
  de: {
    // The colon keeps the name out of the sentence, so no article or ending has to agree with a
    // name that the user chose.
    builds: (name) => `In Arbeit: ${name || 'deine App'}`,
    changes: (name) => `Wird geändert: ${name || 'deine App'}`,
    files: (done, total) => `${done}/${total} Dateien`,
    plans: 'Ich plane die Dateien…',
    writes: (path) => `Ich schreibe ${path}…`,
    checks: (path) => `Ich prüfe ${path || 'die Dateien'}…`,
    compiles: (path) => `Ich erstelle ${path || 'die Dokumente'}…`,
    fixes: (path) => `Ich repariere ${path || 'die Dateien'}…`,
    references: 'Ich prüfe, ob alles zusammenpasst…',
    compares: 'Ich vergleiche es mit dem, was du wolltest…',
    triesPage: 'Ich probiere die fertige Seite aus…',
    triesProgram: 'Ich probiere das fertige Programm aus…',
    finishes: 'Ich stelle alles zusammen…',
    starts: 'Ich fange an…',
    notPlanned: 'Das ließ sich nicht planen',
    stopped: 'Angehalten',
    stop: 'Anhalten',
    window: 'In einem Fenster öffnen',
    took: {
      done: (time) => `Fertig in ${time}`,
      stopped: (time) => `Angehalten nach ${time}`,
      failed: (time) => `Nicht fertig geworden in ${time}`,
    },
    works: {
      thinking: 'Planen',
      editing: 'Dateien schreiben',
      analyzing: 'Fehler beheben',
      commands: 'Befehle ausführen',
      verifying: 'Prüfen',
    },
    calls: (count) => `${count} ${count === 1 ? 'Anfrage' : 'Anfragen'} an das Modell`,
  },
  es: {
    builds: (name) => `En construcción: ${name || 'tu app'}`,
    changes: (name) => `Cambiando: ${name || 'tu app'}`,
    files: (done, total) => `${done}/${total} archivos`,
    plans: 'Planeando los archivos…',
    writes: (path) => `Escribiendo ${path}…`,
    // The words for an empty path bring their own article, "los archivos", which a file name could
    // not take. The other languages with articles do the same.
    checks: (path) => `Revisando ${path || 'los archivos'}…`,
    compiles: (path) => `Creando ${path || 'los documentos'}…`,
    fixes: (path) => `Reparando ${path || 'los archivos'}…`,
    references: 'Revisando que todo encaje…',
    compares: 'Comparándolo con lo que pediste…',
    triesPage: 'Probando la página terminada…',
    triesProgram: 'Probando el programa terminado…',
    finishes: 'Juntándolo todo…',
    starts: 'Empezando…',
    notPlanned: 'No se ha podido planear',
    stopped: 'Parado',
    stop: 'Parar',
    window: 'Abrir en una ventana',
    took: {
      done: (time) => `Terminado en ${time}`,
      stopped: (time) => `Parado tras ${time}`,
      failed: (time) => `Sin terminar tras ${time}`,
    },
    works: {
      thinking: 'Planear',
      editing: 'Escribir archivos',
      analyzing: 'Resolver problemas',
      commands: 'Ejecutar comandos',
      verifying: 'Revisar',
    },
    calls: (count) => `${count} ${count === 1 ? 'consulta' : 'consultas'} al modelo`,
  },
  fr: {
    // French sets a space before a colon, so this one differs from its neighbours on purpose of
    // spelling.
    builds: (name) => `En construction : ${name || 'ton app'}`,
    changes: (name) => `En modification : ${name || 'ton app'}`,
    files: (done, total) => `${done}/${total} fichiers`,
    plans: 'Je planifie les fichiers…',
    writes: (path) => `J'écris ${path}…`,
    checks: (path) => `Je vérifie ${path || 'les fichiers'}…`,
    compiles: (path) => `Je crée ${path || 'les documents'}…`,
    fixes: (path) => `Je répare ${path || 'les fichiers'}…`,
    references: 'Je vérifie que tout va ensemble…',
    compares: 'Je compare avec ce que tu as demandé…',
    triesPage: "J'essaie la page terminée…",
    triesProgram: "J'essaie le programme terminé…",
    finishes: "J'assemble le tout…",
    starts: 'Je commence…',
    notPlanned: "Le plan n'a pas pu être fait",
    stopped: 'Arrêté',
    stop: 'Arrêter',
    window: 'Ouvrir dans une fenêtre',
    took: {
      done: (time) => `Terminé en ${time}`,
      stopped: (time) => `Arrêté après ${time}`,
      failed: (time) => `Inachevé après ${time}`,
    },
    works: {
      thinking: 'Planifier',
      editing: 'Écrire les fichiers',
      analyzing: 'Régler les problèmes',
      commands: 'Exécuter des commandes',
      verifying: 'Vérifier',
    },
    calls: (count) => `${count} ${count === 1 ? 'appel' : 'appels'} au modèle`,
  },
  it: {
    builds: (name) => `In costruzione: ${name || 'la tua app'}`,
    changes: (name) => `In modifica: ${name || 'la tua app'}`,
    // Italian "file" is the same in singular and plural, so no form has to be chosen by the count.
    files: (done, total) => `${done}/${total} file`,
    plans: 'Pianifico i file…',
    writes: (path) => `Scrivo ${path}…`,
    checks: (path) => `Controllo ${path || 'i file'}…`,
    compiles: (path) => `Creo ${path || 'i documenti'}…`,
    fixes: (path) => `Riparo ${path || 'i file'}…`,
    references: 'Controllo che tutto combaci…',
    compares: 'Lo confronto con quello che hai chiesto…',
    triesPage: 'Provo la pagina finita…',
    triesProgram: 'Provo il programma finito…',
    finishes: 'Metto tutto insieme…',
    starts: 'Comincio…',
    notPlanned: 'Non si è potuto pianificare',
    stopped: 'Fermato',
    stop: 'Ferma',
    window: 'Apri in una finestra',
    took: {
      done: (time) => `Finito in ${time}`,
      stopped: (time) => `Fermato dopo ${time}`,
      failed: (time) => `Non finito dopo ${time}`,
    },
    works: {
      thinking: 'Pianificare',
      editing: 'Scrivere i file',
      analyzing: 'Risolvere i problemi',
      commands: 'Eseguire comandi',
      verifying: 'Controllare',
    },
    calls: (count) => `${count} ${count === 1 ? 'richiesta' : 'richieste'} al modello`,
  },
  pt: {
    builds: (name) => `Em construção: ${name || 'seu app'}`,
    changes: (name) => `Em alteração: ${name || 'seu app'}`,
    files: (done, total) => `${done}/${total} arquivos`,
    plans: 'Planejando os arquivos…',
    writes: (path) => `Escrevendo ${path}…`,
    checks: (path) => `Verificando ${path || 'os arquivos'}…`,
    compiles: (path) => `Criando ${path || 'os documentos'}…`,
    fixes: (path) => `Consertando ${path || 'os arquivos'}…`,
    references: 'Verificando se tudo se encaixa…',
    compares: 'Comparando com o que você pediu…',
    triesPage: 'Testando a página pronta…',
    triesProgram: 'Testando o programa pronto…',
    finishes: 'Juntando tudo…',
    starts: 'Começando…',
    notPlanned: 'Não foi possível planejar',
    stopped: 'Parado',
    stop: 'Parar',
    window: 'Abrir em uma janela',
    took: {
      done: (time) => `Pronto em ${time}`,
      stopped: (time) => `Parado após ${time}`,
      failed: (time) => `Inacabado após ${time}`,
    },
    works: {
      thinking: 'Planejar',
      editing: 'Escrever arquivos',
      analyzing: 'Resolver problemas',
      commands: 'Executar comandos',
      verifying: 'Verificar',
    },
    // The noun alone changes with the count: "1 chamada ao modelo", but "2 chamadas ao modelo".
    calls: (count) => `${count} ${count === 1 ? 'chamada' : 'chamadas'} ao modelo`,
  },
  zh: {
    // The colon is the full-width one of Chinese text, which needs no space after it.
    builds: (name) => `正在制作：${name || '你的应用'}`,
    changes: (name) => `正在修改：${name || '你的应用'}`,
    files: (done, total) => `${done}/${total} 个文件`,
    plans: '正在规划文件…',
    writes: (path) => `正在写 ${path}…`,
    checks: (path) => `正在检查 ${path || '文件'}…`,
    compiles: (path) => `正在生成 ${path || '文档'}…`,
    fixes: (path) => `正在修复 ${path || '文件'}…`,
    references: '正在检查各部分是否吻合…',
    compares: '正在与你的要求对照…',
    triesPage: '正在试用做好的网页…',
    triesProgram: '正在试用做好的程序…',
    finishes: '正在整合…',
    starts: '正在开始…',
    notPlanned: '没能做出计划',
    stopped: '已停止',
    stop: '停止',
    window: '在窗口中打开',
    took: {
      // The time comes before the outcome here, which works because the whole phrase is built by
      // the function and not glued together by its caller.
      done: (time) => `用时 ${time}，已完成`,
      stopped: (time) => `${time}后停止`,
      failed: (time) => `用时 ${time}，未完成`,
    },
    works: {
      thinking: '规划',
      editing: '写文件',
      analyzing: '解决问题',
      commands: '运行命令',
      verifying: '检查',
    },
    // Chinese nouns have no plural, so one form serves every count.
    calls: (count) => `调用模型 ${count} 次`,
  },
}

/** In the language that the user writes here. */
export function cardRepliesIn({ messages }: Pick<Chat, 'messages'>): CardReplies {
  // A chat in which no language was made out and one whose language has no set here both end in
  // English.
  return replies[latestTongue(messages) ?? ''] ?? english
}
