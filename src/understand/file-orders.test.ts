/*
 * Pins which sentences ordersFileChange takes for an order to change a file, mostly by pairing an
 * order with a lookalike that must be refused. The same words can go either way depending on what
 * surrounds them: a file sent along, one sent earlier, one changed or made in the last answer, or
 * none. Most cases therefore differ in the chat or the files and not in the wording.
 */
import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Attachment, FileNote } from '#files/attachment'
import { ordersFileChange } from '#understand/file-orders'
import { says } from '../../tests/support/conversation'

const file = { name: 'costs.xlsx' }
/**
 * A file was sent earlier and only talked about since, so an order has to name a part of a file or
 * a file name to count here.
 */
const before = newChat('Chat', {
  messages: [says('user', 'What is the total?', { files: [file] }), says('assistant', '5')],
})
const orders = (text: string, files: Attachment[] = []) => ordersFileChange({ text, chat: before, files })

// "Can you" is cut off before the check for words about the answer, which would otherwise refuse
// the sentence for its "you". A file name counts by its ending alone: contract.docx was never sent
// in this chat.
test.each([
  'Change the second column',
  'Can you please rename the heading to "Costs 2027"?',
  'Replace Bob with Alice in contract.docx',
  'Ändere die zweite Spalte: alles 5 % mehr',
  'Raise all prices in the third column by 5 %',
  'Bitte lösche die letzte Zeile',
  'Cambia la segunda columna a euros',
  '把第二列改成欧元',
  'Исправь заголовок',
])('"%s" is an order to change the file', (text) => {
  expect(orders(text)).toBe(true)
})

// Several of these do begin with an order word, such as "Correct me" or "Lower back pain", and
// fail because they name nothing that a file has.
test.each([
  'What does the second column mean?',
  'Add up the second column',
  'Fix your last answer',
  'Change the tone of your reply',
  'Correct me if I am wrong',
  'Change of plans: we meet at six',
  'Remove the stain from my shirt, how?',
  'Edit Piaf was a singer',
  'Summarise the document',
  'Warum ist die zweite Spalte leer?',
  'Replace the battery in my car',
  'Lower back pain since Monday, what helps?',
  'Increase in rent: what is allowed?',
])('"%s" is none', (text) => {
  expect(orders(text)).toBe(false)
})

// Without a file along, "Add a row" could be meant for any text in the chat, so an addition then
// needs a file name or a change just made.
test('a file that comes with the order is meant, but no picture', () => {
  expect(orders('Replace Bob with Alice', [file])).toBe(true)
  for (const text of [
    'füge eine Zeile hinzu: Eimer, 9,50',
    'Add two new rows',
    'Añade una fila',
    '在表格里加一行',
    'Ajoute une ligne',
  ]) {
    expect([orders(text, [file]), orders(text)]).toEqual([true, false])
  }
  // These ask for a sum: "up" or a plain "the" right after "add" rules out an addition, even with
  // a file at hand.
  for (const text of ['Add up the rows', 'Add the second column', 'Add the numbers in this row']) {
    expect(orders(text, [file])).toBe(false)
  }
  expect(orders('Add a row to costs.xlsx')).toBe(true)
  // "Put" counts only while a file is at hand, and a translation of a file sent along is taken as
  // something to read in the chat.
  expect([orders('Put the second slide first', [file]), orders('Translate the document', [file])]).toEqual([
    true,
    false,
  ])
  // The order word and the attachment would be enough, but a file with a dataUrl is refused.
  expect(orders('Remove the background', [{ name: 'a.png', dataUrl: 'data:image/png;base64,AA' }])).toBe(false)
  expect(ordersFileChange({ text: 'Change the second column', chat: newChat('Chat', {}), files: [] })).toBe(false)
})

test('right after a change the next one needs no word for a file', () => {
  const changedFile = { name: 'letter.docx' } as FileNote
  const chat = newChat('Chat', { messages: [...before.messages, says('assistant', 'Here it is', { changedFile })] })
  const orders = (text: string) => ordersFileChange({ text, chat, files: [] })
  for (const text of ['Change the pay to 3,200 €', 'Ersetze Jo durch Joanna', '把工资改成三千二百']) {
    // "to" and "durch" say what the new value is, and that stands in for a file word only right
    // after a change. "Change of plans" has no such word.
    expect([orders(text), ordersFileChange({ text, chat: before, files: [] })]).toEqual([true, false])
  }
  expect([orders('Change of plans: we meet at six'), orders('Thanks!')]).toEqual([false, false])
  const text = 'Change the price to 15'
  // Two user messages in a row, the first with a file, mean that the order got no answer. The
  // repeated order must already be the chat's last message for this to be seen.
  const stopped = newChat('Chat', { messages: [says('user', text, { files: [file] }), says('user', text)] })
  expect(ordersFileChange({ text, chat: stopped, files: [] })).toBe(true)
})

test('what was just made is changed in plain words, and nothing else that is said behind it', () => {
  const made = { fileName: 'Monday.pptx', bareText: '# Monday' }
  // No user message holds a file here, so the chat counts as holding one only through what the
  // assistant made.
  const chat = newChat('Chat', { messages: [says('user', 'Make slides'), says('assistant', 'Here it is', made)] })
  const orders = (text: string) => ordersFileChange({ text, chat, files: [] })
  // The text is compared along with the result so that a failure in the loop shows which sentence
  // it was.
  for (const text of [
    ...['Make the title shorter', 'Add a column for tax', 'Put the second slide first', 'Move slide 3 to the end'],
    ...['Mach den Titel kürzer', 'Füge eine Spalte für die Steuer hinzu', 'Verschieb die zweite Folie an den Anfang'],
    ...[
      'Haz el título más corto',
      'Pon la segunda diapositiva primero',
      'Ajoute une colonne pour la TVA',
      '把标题改短一点',
    ],
    ...['Add a slide about costs', 'Füge eine Folie über Kosten hinzu', 'Add a pie chart', 'Add two more positions'],
    ...['Delete the last slide', 'Translate the document into French', 'Make the second heading bold'],
  ])
    expect([text, orders(text)]).toEqual([text, true])
  // "Make a" and "Make me" want something new, and "Put the file into my Drive" moves the file
  // instead of changing it. The last one ends in a question mark without a polite opening, so it
  // is read as a question.
  for (const text of [
    ...['Make a table of the planets', 'Make me a sandwich', 'Put milk on the shopping list', 'What does slide 2 say?'],
    ...['Put the file into my Drive', 'Move this document to the archive', 'Pon el archivo en mi Drive'],
    ...['Mach eine Liste der Planeten', 'Thanks, that looks good', 'Translate "title" into French?'],
  ])
    expect([text, orders(text)]).toEqual([text, false])
})
