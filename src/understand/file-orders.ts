import type { Chat } from '#core/records'
import { anyOf } from '#rules/phrases'
import type { Situation } from '#understand/prompt'
import { intentTextOf } from '#understand/turn-text'

const polite = String.raw`^\s*(?:(?:please|now|then|and|can you|could you|would you|will you|bitte|kannst du|por favor|puedes|puede|s'il te plaît|peux-tu|per favore|puoi|请|請|帮我|幫我)[\s,]*){0,3}`

/** What orders a change by its first word. "Add" and "update" mean too many other things. */
const changes = anyOf(
  `change, edit, replace, rename, correct, fix, insert, remove, delete, swap, modify, ändere, ändre, ersetze, korrigiere,
  berichtige, entferne, lösche, streiche, benenne, tausche, cambia, cambie, reemplaza, corrige, elimina, quita, borra, modifica,
  remplace, corrigez, supprime, enlève, modifie, renomme, sostituisci, correggi, rimuovi, mude, altere, substitua, corrija, remova,
  verander, vervang, verwijder, zmień, zamień, popraw, usuń, değiştir, düzelt, sil, измени, замени, исправь, удали, переименуй`,
  'i',
)
const begins = new RegExp(`${polite}(?:${changes.source})`, 'i')
const beginsInOtherScripts = /^\s*(?:请|請|帮我|幫我)?\s*(?:把|将|將|修改|更改|替换|替換|删除|刪除|改)/

/** What a file has, and an answer seldom. */
const parts = anyOf(
  `column, columns, row, rows, cell, cells, sheet, spreadsheet, line, lines, paragraph, paragraphs, heading, headings, slide,
  slides, document, file, files, table, page, pdf, csv, spalte, spalten, zeile, zeilen, zelle, tabelle, absatz, absätze,
  überschrift, folie, dokument, datei, seite, columna, fila, celda, hoja, tabla, línea, párrafo, título, diapositiva, documento,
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
  if (!begins.test(own) && !beginsInOtherScripts.test(own)) return false
  if (files.some(({ dataUrl, videoFrames }) => dataUrl || videoFrames)) return false
  return (
    files.length > 0 || (holdsFiles(chat) && (parts.test(own) || partsInOtherScripts.test(own) || namesFile.test(own)))
  )
}

export function holdsFiles(chat: Chat): boolean {
  return chat.messages.some(({ role, files }) => role === 'user' && files?.length)
}
