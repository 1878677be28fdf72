/*
 * Supplies the sentences with which a chat speaks about files, in English and six other languages.
 * fileRepliesIn asks latestTongue for the language of the messages and hands back one whole table,
 * so replies taken from it don't mix languages. The shared type makes the compiler demand every
 * entry in every table, which means that a new sentence has to be written seven times. The tables
 * only put values into text: they keep no state, look up no file and change nothing, so a sentence
 * is true only if the caller has already done or checked what it says.
 */
import type { Chat } from '#core/records'
import { latestTongue } from '#rules/language/languages'

/** What is said of the files of a project, built here or sent as an archive. Names come as Markdown. */
export interface FileReplies {
  /**
   * The name goes into the sentence exactly as given. Nothing here escapes or quotes it, so that
   * has to be done before the call.
   */
  noSuch: (name: string) => string
  /**
   * Takes a list that is already joined into one text. The sentence adds its own colon and full
   * stop, so the list should end without one.
   */
  files: (list: string) => string
  none: string
  /**
   * Only asks. It names no word to answer with and announces no action, unlike toRemove.
   */
  didYouMean: (name: string) => string
  /** Nothing waits for a yes to it. */
  ifMeant: (names: string) => string
  here: (name: string) => string
  /**
   * Says in addition that this is the present state, which a caller should claim only of text that
   * it has just read.
   */
  hereNow: (name: string) => string
  /** Behind the name of a file that is shown in part. `label` is English, as it was understood. */
  lines: (label: string, first: number, last: number, all: number) => string
  /**
   * Ends without a full stop in every language, so that something can follow it. An empty name is
   * allowed: each table then puts its own words for "your app" in its place.
   */
  has: (name: string, count: number) => string
  isThere: (name: string) => string
  butThere: (name: string) => string
  stopFirst: string
  /**
   * Only English uses the count, to choose between "it" and "them". The other tables leave the
   * parameter out, which TypeScript allows, and word the sentence so that it fits one file or
   * several.
   */
  removed: (names: string, count: number) => string
  notRemoved: (names: string) => string
  /**
   * The bold word is the answer that the user is asked for, so it has to be one that is understood
   * as a yes in that language.
   */
  toRemove: (name: string) => string
  whichToRemove: (names: string) => string
  /**
   * An empty name is a case of its own: the sentence then says that nothing is removed, instead of
   * leaving a gap where the name belongs.
   */
  stays: (name: string) => string
  isTaken: (name: string) => string
  noName: (name: string) => string
  /**
   * Both parameters are strings, so the compiler won't notice if the old and the new name are
   * swapped.
   */
  renamed: (from: string, to: string) => string
  /**
   * Claims that references to a renamed file still work, so it suits only files whose references
   * do lead to the new name.
   */
  ledThere: (files: string) => string
  /**
   * A phrase to be set into a sentence, not a sentence itself. It knows only the plural, so it is
   * meant for counts from two up.
   */
  others: (count: number) => string
  undo: string
  noneMissing: string
  writes: (names: string) => string
  notRenamed: (name: string) => string
  notUnpacked: (name: string) => string
  noCode: (language: string) => string
  undid: (what: string) => string
  /** Of the files in an archive. */
  counted: (count: number) => string
  /**
   * Here the count is text, not a number as in has: it takes a finished phrase such as the "3
   * files" that counted(3) gives. The closing colon calls for a list after it.
   */
  zipHas: (name: string, count: string) => string
  /**
   * The number is what has been left out, not the total: with 12 files of which 10 are listed, it
   * is called with 2.
   */
  more: (count: number) => string
  canDo: string
}

/**
 * Stands apart from the other tables because it is also what every language without a table falls
 * back on.
 */
export const english: FileReplies = {
  noSuch: (name) => `There is no ${name}.`,
  files: (list) => `The files are: ${list}.`,
  none: 'none',
  didYouMean: (name) => `Did you mean ${name}?`,
  ifMeant: (names) => `If you mean ${names}, say that name.`,
  here: (name) => `Here is ${name}.`,
  hereNow: (name) => `Here is ${name}, as it is now.`,
  lines: (label, first, last, all) => `${label} (lines ${first}–${last} of ${all})`,
  // With an empty name and a count of 1 this reads "Your app has 1 file"; a count of 0 takes the
  // plural, "0 files".
  has: (name, count) => `Your ${name || 'app'} has ${count} ${count === 1 ? 'file' : 'files'}`,
  isThere: (name) => `Yes, ${name} is there.`,
  butThere: (name) => `But there is ${name}.`,
  stopFirst: 'The build is still running — stop it first, then I can change its files.',
  // The count has to agree with the names that are joined in the first parameter, since nothing
  // here counts them.
  removed: (names, count) => `Removed ${names}. Say **undo** to put ${count === 1 ? 'it' : 'them'} back.`,
  notRemoved: (names) => `${names} could not be removed. Say it once more and I will try again.`,
  toRemove: (name) => `Did you mean ${name}? Say **yes** and I remove it.`,
  whichToRemove: (names) => `Which one is to be removed: ${names}?`,
  stays: (name) => (name ? `All right, ${name} stays.` : 'All right, nothing is removed.'),
  isTaken: (name) => `There is a ${name} already. Say another name, or remove that one first.`,
  noName: (name) => `${name} can’t be the name of a file here. Say another one.`,
  renamed: (from, to) => `${from} is now called ${to}.`,
  ledThere: (files) => `What led to it in ${files} leads there still.`,
  others: (count) => `${count} other files`,
  undo: 'Say **undo** to take that back.',
  noneMissing: 'No file is missing.',
  writes: (names) => `I am writing what is missing: ${names}.`,
  notRenamed: (name) => `${name} could not be renamed just now.`,
  notUnpacked: (name) => `${name} could not be unpacked.`,
  noCode: (language) => `There is no code here that could be turned into ${language}.`,
  undid: (what) => `Undid the change to ${what}.`,
  // Only 1 drops the "s": 0 gives "0 files", 1 gives "1 file" and 2 gives "2 files".
  counted: (count) => `${count} file${count === 1 ? '' : 's'}`,
  zipHas: (name, count) => `${name} has ${count}:`,
  more: (count) => `…and ${count} more`,
  canDo: 'I can show, explain, change or delete any of them, or turn the project into another language.',
}

/**
 * The keys have to be spelled as latestTongue returns them, since a key that differs would
 * silently lead to English. English has no entry here for the same reason: the fallback already
 * covers it.
 */
const replies: Readonly<Record<string, FileReplies>> = {
  de: {
    noSuch: (name) => `${name} gibt es nicht.`,
    files: (list) => `Die Dateien sind: ${list}.`,
    none: 'keine',
    didYouMean: (name) => `Meinst du ${name}?`,
    ifMeant: (names) => `Wenn du ${names} meinst, sag diesen Namen.`,
    here: (name) => `Hier ist ${name}.`,
    hereNow: (name) => `Hier ist ${name}, wie es jetzt ist.`,
    // The label is English, so it is dropped here, as in the tables below, and only the line
    // numbers are told: "Zeilen 1–12 von 80".
    lines: (_, first, last, all) => `Zeilen ${first}–${last} von ${all}`,
    // Name, colon and number stand side by side, which spares the sentence a possessive that would
    // have to agree with the gender of an unknown name.
    has: (name, count) => `${name || 'Deine App'}: ${count} ${count === 1 ? 'Datei' : 'Dateien'}`,
    isThere: (name) => `Ja, ${name} ist da.`,
    butThere: (name) => `Aber es gibt ${name}.`,
    stopFirst: 'Ich baue noch. Halte das erst an, dann kann ich die Dateien ändern.',
    // The names follow a colon, and "alles" covers one file as well as many, so no count is
    // needed.
    removed: (names) => `Gelöscht: ${names}. Mit **rückgängig** kommt alles zurück.`,
    notRemoved: (names) => `${names} ließ sich nicht löschen. Sag es noch einmal, dann versuche ich es wieder.`,
    toRemove: (name) => `Meinst du ${name}? Sag **ja**, dann lösche ich es.`,
    whichToRemove: (names) => `Was davon soll ich löschen: ${names}?`,
    stays: (name) => (name ? `Gut, ${name} bleibt.` : 'Gut, ich lösche nichts.'),
    isTaken: (name) => `${name} gibt es schon. Nenne einen anderen Namen, oder lösche das zuerst.`,
    noName: (name) => `${name} geht hier nicht als Dateiname. Nenne einen anderen.`,
    renamed: (from, to) => `${from} heißt jetzt ${to}.`,
    ledThere: (files) => `Die Verweise darauf in ${files} stimmen weiterhin.`,
    // "anderen" is the dative, as it is needed after the "in" of ledThere: "in 3 anderen Dateien".
    // At the start of a sentence the form would be wrong.
    others: (count) => `${count} anderen Dateien`,
    undo: 'Mit **rückgängig** nimmst du das zurück.',
    noneMissing: 'Es fehlt keine Datei.',
    writes: (names) => `Ich schreibe, was noch fehlt: ${names}.`,
    notRenamed: (name) => `${name} ließ sich gerade nicht umbenennen.`,
    notUnpacked: (name) => `${name} ließ sich nicht entpacken.`,
    noCode: (language) => `Hier gibt es keinen Code, den ich in ${language} umschreiben könnte.`,
    undid: (what) => `Zurückgenommen: die Änderung an ${what}.`,
    counted: (count) => `${count} ${count === 1 ? 'Datei' : 'Dateien'}`,
    zipHas: (name, count) => `${name} enthält ${count}:`,
    more: (count) => `…und ${count} weitere`,
    canDo:
      'Ich kann jede davon zeigen, erklären, ändern oder löschen, oder das Projekt in einer anderen Sprache schreiben.',
  },
  es: {
    noSuch: (name) => `${name} no existe.`,
    files: (list) => `Los archivos son: ${list}.`,
    none: 'ninguno',
    didYouMean: (name) => `¿Quieres decir ${name}?`,
    ifMeant: (names) => `Si quieres decir ${names}, di ese nombre.`,
    here: (name) => `Aquí está ${name}.`,
    hereNow: (name) => `Aquí está ${name}, tal como es ahora.`,
    lines: (_, first, last, all) => `líneas ${first}–${last} de ${all}`,
    has: (name, count) => `${name || 'Tu app'}: ${count} ${count === 1 ? 'archivo' : 'archivos'}`,
    isThere: (name) => `Sí, ${name} está ahí.`,
    butThere: (name) => `Pero hay ${name}.`,
    stopFirst: 'Todavía lo estoy construyendo. Páralo primero y luego puedo cambiar sus archivos.',
    // The participle stands before the colon and so needn't agree with the names in number.
    removed: (names) => `Eliminado: ${names}. Con **deshacer** vuelve todo.`,
    notRemoved: (names) => `No se ha podido eliminar ${names}. Dímelo otra vez y lo intento de nuevo.`,
    toRemove: (name) => `¿Quieres decir ${name}? Di **sí** y lo elimino.`,
    whichToRemove: (names) => `¿Cuál elimino: ${names}?`,
    stays: (name) => (name ? `De acuerdo, ${name} se queda.` : 'De acuerdo, no elimino nada.'),
    isTaken: (name) => `${name} ya existe. Dime otro nombre, o elimina ese primero.`,
    noName: (name) => `${name} no puede ser el nombre de un archivo aquí. Dime otro.`,
    renamed: (from, to) => `${from} se llama ahora ${to}.`,
    ledThere: (files) => `Las referencias en ${files} siguen funcionando.`,
    // "otros" has to come before the number in Spanish, which is why the whole phrase is
    // translated and not just the noun.
    others: (count) => `otros ${count} archivos`,
    undo: 'Di **deshacer** para volver atrás.',
    noneMissing: 'No falta ningún archivo.',
    writes: (names) => `Estoy escribiendo lo que falta: ${names}.`,
    notRenamed: (name) => `Ahora no se ha podido cambiar el nombre de ${name}.`,
    notUnpacked: (name) => `No se ha podido descomprimir ${name}.`,
    noCode: (language) => `Aquí no hay código que se pueda convertir a ${language}.`,
    undid: (what) => `Deshecho: el cambio en ${what}.`,
    counted: (count) => `${count} ${count === 1 ? 'archivo' : 'archivos'}`,
    zipHas: (name, count) => `${name} contiene ${count}:`,
    more: (count) => `…y ${count} más`,
    canDo: 'Puedo mostrar, explicar, cambiar o eliminar cualquiera de ellos, o pasar el proyecto a otro lenguaje.',
  },
  fr: {
    noSuch: (name) => `${name} n'existe pas.`,
    files: (list) => `Les fichiers sont : ${list}.`,
    none: 'aucun',
    // French puts a space before a question mark and a colon. It belongs to the text here and in
    // the sentences below, so it shouldn't be tidied away.
    didYouMean: (name) => `Tu veux dire ${name} ?`,
    ifMeant: (names) => `Si tu veux dire ${names}, dis ce nom.`,
    here: (name) => `Voici ${name}.`,
    hereNow: (name) => `Voici ${name}, dans son état actuel.`,
    lines: (_, first, last, all) => `lignes ${first}–${last} sur ${all}`,
    // The fallback brings its own possessive, while a given name stands alone: "Ton app : 1
    // fichier" beside "Garden : 1 fichier".
    has: (name, count) => `${name || 'Ton app'} : ${count} ${count === 1 ? 'fichier' : 'fichiers'}`,
    isThere: (name) => `Oui, ${name} est là.`,
    butThere: (name) => `Mais il y a ${name}.`,
    stopFirst: "C'est encore en construction. Arrête-la d'abord, et je pourrai changer ses fichiers.",
    removed: (names) => `Supprimé : ${names}. Dis **annule** pour tout retrouver.`,
    notRemoved: (names) => `${names} n'a pas pu être supprimé. Redis-le-moi et je réessaie.`,
    toRemove: (name) => `Tu veux dire ${name} ? Dis **oui** et je le supprime.`,
    whichToRemove: (names) => `Lequel faut-il supprimer : ${names} ?`,
    stays: (name) => (name ? `D'accord, ${name} reste.` : "D'accord, je ne supprime rien."),
    isTaken: (name) => `${name} existe déjà. Dis-moi un autre nom, ou supprime celui-là d'abord.`,
    noName: (name) => `${name} ne peut pas être le nom d'un fichier ici. Dis-m'en un autre.`,
    renamed: (from, to) => `${from} s'appelle maintenant ${to}.`,
    ledThere: (files) => `Les liens vers lui dans ${files} fonctionnent toujours.`,
    others: (count) => `${count} autres fichiers`,
    undo: 'Dis **annule** pour revenir en arrière.',
    noneMissing: 'Il ne manque aucun fichier.',
    writes: (names) => `J'écris ce qui manque : ${names}.`,
    notRenamed: (name) => `${name} n'a pas pu être renommé pour le moment.`,
    notUnpacked: (name) => `${name} n'a pas pu être décompressé.`,
    noCode: (language) => `Il n'y a pas de code ici qui puisse être converti en ${language}.`,
    undid: (what) => `Annulé : la modification de ${what}.`,
    counted: (count) => `${count} ${count === 1 ? 'fichier' : 'fichiers'}`,
    zipHas: (name, count) => `${name} contient ${count} :`,
    more: (count) => `…et ${count} de plus`,
    canDo: 'Je peux montrer, expliquer, modifier ou supprimer chacun d’eux, ou passer le projet dans un autre langage.',
  },
  it: {
    noSuch: (name) => `${name} non c’è.`,
    files: (list) => `I file sono: ${list}.`,
    none: 'nessuno',
    didYouMean: (name) => `Intendi ${name}?`,
    ifMeant: (names) => `Se intendi ${names}, di’ quel nome.`,
    here: (name) => `Ecco ${name}.`,
    hereNow: (name) => `Ecco ${name}, com’è adesso.`,
    lines: (_, first, last, all) => `righe ${first}–${last} di ${all}`,
    // "file" is the same in the singular and the plural in Italian, so has and counted do without
    // the test for 1 that the tables above make.
    has: (name, count) => `${name || 'La tua app'}: ${count} file`,
    isThere: (name) => `Sì, ${name} c’è.`,
    butThere: (name) => `Però c’è ${name}.`,
    stopFirst: 'Lo sto ancora costruendo. Prima fermalo, poi posso cambiare i suoi file.',
    removed: (names) => `Eliminato: ${names}. Di’ **annulla** per riavere tutto.`,
    notRemoved: (names) => `Non sono riuscito a eliminare ${names}. Dimmelo ancora una volta e riprovo.`,
    toRemove: (name) => `Intendi ${name}? Di’ **sì** e lo elimino.`,
    whichToRemove: (names) => `Quale devo eliminare: ${names}?`,
    stays: (name) => (name ? `Va bene, ${name} resta.` : 'Va bene, non elimino niente.'),
    isTaken: (name) => `${name} c’è già. Dimmi un altro nome, o elimina prima quello.`,
    noName: (name) => `${name} qui non può essere il nome di un file. Dimmene un altro.`,
    renamed: (from, to) => `${from} ora si chiama ${to}.`,
    ledThere: (files) => `I rimandi in ${files} funzionano ancora.`,
    // Here it is "altri" that carries the plural, so this phrase too fits only two files or more.
    others: (count) => `altri ${count} file`,
    undo: 'Di’ **annulla** per tornare indietro.',
    noneMissing: 'Non manca nessun file.',
    writes: (names) => `Sto scrivendo quello che manca: ${names}.`,
    notRenamed: (name) => `Adesso non sono riuscito a rinominare ${name}.`,
    notUnpacked: (name) => `Non sono riuscito a decomprimere ${name}.`,
    noCode: (language) => `Qui non c’è codice che si possa convertire in ${language}.`,
    undid: (what) => `Annullata la modifica a ${what}.`,
    counted: (count) => `${count} file`,
    zipHas: (name, count) => `${name} contiene ${count}:`,
    more: (count) => `…e altri ${count}`,
    canDo:
      'Posso mostrare, spiegare, modificare o eliminare ognuno di loro, o portare il progetto in un altro linguaggio.',
  },
  pt: {
    noSuch: (name) => `${name} não existe.`,
    files: (list) => `Os arquivos são: ${list}.`,
    none: 'nenhum',
    didYouMean: (name) => `Você quer dizer ${name}?`,
    ifMeant: (names) => `Se você quer dizer ${names}, diga esse nome.`,
    here: (name) => `Aqui está ${name}.`,
    hereNow: (name) => `Aqui está ${name}, como está agora.`,
    lines: (_, first, last, all) => `linhas ${first}–${last} de ${all}`,
    // Portuguese needs the test for 1 again: "1 arquivo", but "2 arquivos".
    has: (name, count) => `${name || 'Seu app'}: ${count} ${count === 1 ? 'arquivo' : 'arquivos'}`,
    isThere: (name) => `Sim, ${name} está lá.`,
    butThere: (name) => `Mas existe ${name}.`,
    stopFirst: 'Ainda estou construindo. Pare primeiro, e depois posso alterar os arquivos.',
    removed: (names) => `Excluído: ${names}. Diga **desfazer** para trazer tudo de volta.`,
    notRemoved: (names) => `Não foi possível excluir ${names}. Diga mais uma vez e eu tento de novo.`,
    toRemove: (name) => `Você quer dizer ${name}? Diga **sim** e eu excluo.`,
    whichToRemove: (names) => `Qual devo excluir: ${names}?`,
    stays: (name) => (name ? `Certo, ${name} fica.` : 'Certo, não excluo nada.'),
    isTaken: (name) => `${name} já existe. Diga outro nome, ou exclua esse primeiro.`,
    noName: (name) => `${name} não pode ser o nome de um arquivo aqui. Diga outro.`,
    renamed: (from, to) => `${from} agora se chama ${to}.`,
    ledThere: (files) => `As referências em ${files} continuam funcionando.`,
    others: (count) => `outros ${count} arquivos`,
    undo: 'Diga **desfazer** para voltar atrás.',
    noneMissing: 'Não falta nenhum arquivo.',
    writes: (names) => `Estou escrevendo o que falta: ${names}.`,
    notRenamed: (name) => `Não foi possível renomear ${name} agora.`,
    notUnpacked: (name) => `Não foi possível descompactar ${name}.`,
    noCode: (language) => `Aqui não há código que possa ser convertido para ${language}.`,
    undid: (what) => `Desfeita a alteração em ${what}.`,
    counted: (count) => `${count} ${count === 1 ? 'arquivo' : 'arquivos'}`,
    zipHas: (name, count) => `${name} contém ${count}:`,
    // The number comes last, after "mais", so nothing in the phrase has to agree with it.
    more: (count) => `…e mais ${count}`,
    canDo: 'Posso mostrar, explicar, alterar ou excluir qualquer um deles, ou passar o projeto para outra linguagem.',
  },
  zh: {
    noSuch: (name) => `没有 ${name}。`,
    files: (list) => `文件有：${list}。`,
    none: '无',
    didYouMean: (name) => `你是说 ${name} 吗？`,
    ifMeant: (names) => `如果你指的是 ${names}，请说出这个名称。`,
    here: (name) => `这是 ${name}。`,
    hereNow: (name) => `这是现在的 ${name}。`,
    lines: (_, first, last, all) => `第 ${first}–${last} 行，共 ${all} 行`,
    // Chinese nouns have no plural, so one form with the measure word 个 serves every count, here
    // and in counted.
    has: (name, count) => `${name || '你的应用'}：${count} 个文件`,
    isThere: (name) => `有，${name} 在里面。`,
    butThere: (name) => `但是有 ${name}。`,
    stopFirst: '还在制作中。请先停止，然后我才能改动文件。',
    // No spaces surround the bold word, as is usual in Chinese. Markdown still sees the bold
    // because letters stand directly inside the asterisks; with quotation marks inside them, next
    // to the letters outside, it would no longer do so.
    removed: (names) => `已删除：${names}。说**撤销**就能恢复。`,
    notRemoved: (names) => `${names} 没能删除。请再说一次，我重新试。`,
    toRemove: (name) => `你是说 ${name} 吗？说**是**，我就删除它。`,
    whichToRemove: (names) => `要删除哪一个：${names}？`,
    stays: (name) => (name ? `好的，${name} 保留。` : '好的，什么都不删除。'),
    isTaken: (name) => `${name} 已经存在。请换个名称，或先删除它。`,
    noName: (name) => `${name} 不能用作文件名，请换一个。`,
    renamed: (from, to) => `${from} 现在叫 ${to}。`,
    ledThere: (files) => `${files} 中指向它的链接仍然有效。`,
    others: (count) => `另外 ${count} 个文件`,
    undo: '说**撤销**就能恢复原样。',
    noneMissing: '没有缺少文件。',
    writes: (names) => `我正在写缺少的文件：${names}。`,
    notRenamed: (name) => `${name} 现在无法重命名。`,
    notUnpacked: (name) => `${name} 无法解压。`,
    noCode: (language) => `这里没有可以转换成 ${language} 的代码。`,
    undid: (what) => `已撤销对 ${what} 的修改。`,
    counted: (count) => `${count} 个文件`,
    // counted(3) fits in directly and gives "里有 3 个文件", followed by a full-width colon like the
    // other punctuation of this table.
    zipHas: (name, count) => `${name} 里有 ${count}：`,
    more: (count) => `…还有 ${count} 个`,
    canDo: '我可以展示、解释、修改或删除其中任何一个，也可以把项目转换成另一种语言。',
  },
}

/** In the language that the user writes here. */
export function fileRepliesIn({ messages }: Pick<Chat, 'messages'>): FileReplies {
  // Two cases end in English: latestTongue finds no language, or it finds one that has no table.
  // The caller therefore gets a complete set of replies either way and needs no check of its own.
  return replies[latestTongue(messages) ?? ''] ?? english
}
