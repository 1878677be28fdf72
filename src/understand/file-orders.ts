import type { Chat } from '#core/records'
import type { Attachment } from '#files/attachment'
import { madeIn, wasJustChanged } from '#files/edit-target'
import { intentTextOf } from '#rules/asks/turn-text'
import { anyOf } from '#rules/phrases'
import type { Situation } from '#understand/prompt'

const polite = String.raw`^\s*(?:(?:please|now|then|and|can you|could you|would you|will you|bitte|kannst du|por favor|puedes|puede|s'il te plaît|peux-tu|per favore|puoi|请|請|帮我|幫我)[\s,]*){0,3}`

/** What orders a change by its first word. "Add" and "update" mean too many other things. */
const changes = anyOf(
  `change, edit, replace, rename, correct, fix, insert, remove, delete, swap, modify, raise, lower, increase, decrease, erhöhe,
  senke, verringere, aumenta, sube, baja, augmente, baisse, diminue, ändere, ändre, ersetze, korrigiere,
  berichtige, entferne, lösche, streiche, benenne, tausche, cambia, cambie, reemplaza, corrige, elimina, quita, borra, modifica,
  remplace, corrigez, supprime, enlève, modifie, renomme, sostituisci, correggi, rimuovi, mude, altere, substitua, corrija, remova,
  verander, vervang, verwijder, zmień, zamień, popraw, usuń, değiştir, düzelt, sil, измени, замени, исправь, удали, переименуй`,
  'i',
)
const begins = new RegExp(`${polite}(?:${changes.source})`, 'i')
const beginsInOtherScripts = /^\s*(?:请|請|帮我|幫我)?\s*(?:把|将|將|修改|更改|替换|替換|删除|刪除|改)/

/** What is done to a text that was just made, by its first word. "Make a table" wants another one. */
const reshapes = new RegExp(
  String.raw`${polite}(?:${
    anyOf(
      `move, put, shorten, lengthen, translate, highlight, verschiebe, verschieb, setze, setz, stelle, stell, kürze, kürz, übersetze,
  mueve, pon, acorta, traduce, déplace, mets, raccourcis, traduis, sposta, metti, accorcia`,
      'i',
    ).source
  }|${anyOf('make, mach, mache, haz, fais, rends, fai', 'i').source}\s+(?!(?:me|us|mir|uns|an?|another|some|eine?[nmrs]?|una?|une|des|uno)\s))`,
  'i',
)

/** "Put the file into my Drive" */
const goesAway = new RegExp(
  `${polite}(?:move|put|verschiebe?|setze?|stelle?|mueve|pon|déplace|mets|sposta|metti)\\s+(?:\\S+\\s+){0,2}?(?:files?|documents?|pdfs?|slides|presentation|it|this|datei|dokument|archivo|documento|fichier)(?!\\p{L})`,
  'iu',
)

/** "Add a row", but neither "add up the rows" nor "add the second column". */
const adds = new RegExp(
  String.raw`${polite}(?:add|append|füge?|ergänze|hänge?|añad[ea]|agreg[au]e?|ajoutez?|rajoute|aggiung[ia]|adicion[ae]|acrescent[ae]|voeg|dodaj|добавь)\s+(?!up\b|all\b|numbers|values|numbers\b|values\b|the (?!following)|these|those|columns|rows)(?:[^\s,.:;]+\s+){0,4}${
    anyOf(`slide, slides, chart, chapter, section, position, positions, folie, folien, diagramm, kapitel, abschnitt, positionen, diapositiva,
  gráfico, capítulo, diapositive, graphique, chapitre, comment, comments, remark, remarks, kommentar, kommentare, anmerkungen, comentario, comentarios, commentaire, commentaires,
  row, rows, line, lines, column, columns, paragraph, heading, sentence, entry, zeile, zeilen, spalte, spalten, absatz, satz,
  überschrift, eintrag, fila, filas, línea, columna, párrafo, frase, ligne, lignes, colonne, paragraphe, phrase, riga, righe, colonna,
  paragrafo, linha, linhas, coluna, parágrafo, rij, regel, kolom, alinea, wiersz, kolumnę, akapit, строку, столбец, абзац`)
      .source
  }`,
  'i',
)
const addsInOtherScripts =
  /^\s*(?:请|請|帮我|幫我)?\s*(?:在.{1,12})?(?:再)?(?:添加|增加|新增|加上|加|插入)[^，。？]{0,6}[行列段]/

/** What a file has, and an answer seldom. */
const parts = anyOf(
  `column, columns, row, rows, cell, cells, sheet, spreadsheet, line, lines, paragraph, paragraphs, heading, headings, slide,
  slides, title, titles, chapter, section, chart, bullet, bullets, document, file, files, table, page, pdf, csv, spalte, spalten, zeile, zeilen, zelle, tabelle, absatz, absätze,
  überschrift, titel, kapitel, abschnitt, diagramm, folie, folien, dokument, datei, seite, columna, fila, celda, hoja, tabla, línea, párrafo, título, diapositiva, documento,
  archivo, página, colonne, ligne, cellule, feuille, tableau, paragraphe, titre, diapositive, fichier, colonna, riga, cella, foglio,
  tabella, paragrafo, file, coluna, linha, célula, planilha, tabela, parágrafo, arquivo, kolom, rij, cel, blad, tabel, alinea,
  bestand, kolumnę, wiersz, komórkę, tabelę, akapit, plik, sütunu, satırı, hücreyi, tabloyu, dosyayı, столбец, колонку, строку,
  ячейку, таблицу, абзац, заголовок, файл, документ`,
  'i',
)
const partsInOtherScripts = /[列行]|单元格|儲存格|表格|段落|标题|標題|文件|文档|檔案|幻灯片/
const namesFile = /\w\.(?:docx|xlsx|pptx|pdf|csv|txt|md|zip|json|html?|css|js|ts|py|xml|ya?ml)(?!\w)/i

/** Also "your last answer", which no file is. */
const speaksOfAnswer = anyOf(
  `your, answer, reply, response, message, chat, tone, subject, deine, antwort, respuesta, réponse, risposta, resposta, you`,
  'i',
)
const longest = 600

/** An order to change a file that leaves no doubt, so that no model has to read it first. */
export function ordersFileChange({ text, chat, files }: Pick<Situation, 'text' | 'chat' | 'files'>): boolean {
  const own = intentTextOf(text).trim()
  if (chat.build || own.length > longest || speaksOfAnswer.test(own.replace(/^\s*(?:can|could|would|will) you/i, ''))) {
    return false
  }
  const isAddition = adds.test(own) || addsInOtherScripts.test(own)
  const isOther = beginsInOtherScripts.test(own)
  const isOfPart = parts.test(own) || partsInOtherScripts.test(own)
  const isAsked = /[?？]\s*$/.test(own) && !new RegExp(polite, 'i').exec(own)?.[0].trim()
  // Of a file that comes along, a translation is mostly to be read in the chat.
  const isAtHand = wasJustChanged(chat) || (files.length > 0 && !/trans|trad|übersetz/i.test(own))
  if (isAtHand && isOfPart && !isAsked && reshapes.test(own) && !goesAway.test(own)) return !files.some(isSeen)
  if (!isAddition && !begins.test(own) && !isOther) return false
  if (files.some(isSeen)) return false
  // A line may as well be added to a poem that was written meanwhile.
  if (isAddition && files.length === 0) return holdsFiles(chat) && (namesFile.test(own) || wasJustChanged(chat))
  const isOfFile = () => parts.test(own) || partsInOtherScripts.test(own) || namesFile.test(own)
  return (
    files.length > 0 ||
    (holdsFiles(chat) &&
      (isOfFile() || ((wasJustChanged(chat) || isStillToDo(chat)) && (isOther || saysInto.test(own)))))
  )
}

const isSeen = ({ dataUrl, videoFrames }: Attachment) => Boolean(dataUrl || videoFrames)

/** "Change the pay to 3,200", unlike "change of plans". */
const saysInto = anyOf('to, by, with, into, from, zu, auf, in, um, durch, von, a, por, de, en, par, à, con, di', 'i')

/** The change of a file that came before was stopped, and is ordered again. */
function isStillToDo({ messages }: Chat): boolean {
  const [before, now] = messages.slice(-2)
  return before?.role === 'user' && now?.role === 'user' && Boolean(before.files?.length)
}

export function holdsFiles(chat: Chat): boolean {
  return chat.messages.some((message) => (message.role === 'user' && message.files?.length) || madeIn(message))
}
