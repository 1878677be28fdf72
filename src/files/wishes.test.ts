/*
 * Checks which wishes are read out of a user's words, in several languages, and how the chat
 * around them changes the result. Small chats are built from a few messages, and read gives back
 * wishes that are sure and others that are merely likely. The helpers reduce this to a yes or a
 * name: first for photos, then for changes to a file, for the offline model, and for joining,
 * shrinking or bundling files. Many sentences come in pairs that differ by a word or by the chat,
 * so a looser pattern that wins one easily loses its neighbour.
 */
import { expect, test } from 'vitest'
import type { SentFile } from '#chats/messages/message-fields'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { wishes } from '#files/wishes'
import { read } from '#wishes/read'
import { says } from '../../tests/support/conversation'

const picture = { name: 'a.jpg', type: 'image/jpeg', dataUrl: 'data:image/jpeg;base64,AA' }
const photo = says('user', 'What is this?', { files: [picture] })
/**
 * Put behind the photo, these two messages give “it” something else to mean.
 */
const poem = [says('user', 'Write a poem'), says('assistant', 'Ice, ice.')]

/**
 * Other sure wishes may stand beside this one, unlike in changesFile below.
 */
const changesPhoto = (text: string, chat: Chat) => read(text, chat).sure.some(({ wish }) => wish.name === 'photo')

// “It” reaches the photo while nothing else has come between; once the poem has, the photo must be
// named. Named outright, it counts even in an empty chat, and a “nicht” takes the wish back.
test.each([
  ['Make it smaller', [photo, says('assistant', 'A lake.')], true],
  ['Make it smaller', [photo, says('assistant', 'A lake.'), ...poem], false],
  ['Make the photo smaller', [photo, says('assistant', 'A lake.'), ...poem], true],
  ['Make it smaller', poem, false],
  ['Schneide es quadratisch zu', [photo, says('assistant', 'Ein See.')], true],
  ['Schneide es nicht quadratisch zu', [photo, says('assistant', 'Ein See.')], false],
  ['Make the photo smaller', [], true],
  ['Make the poem smaller', [photo], false],
])('“%s” after %j changes a picture: %s', (text, messages, expected) => {
  // The words stand in the chat as its last message and are also given to read, as a message just
  // sent would be.
  const chat = newChat('Chat', { messages: [...messages, says('user', text)] })
  expect(changesPhoto(text, chat)).toBe(expected)
})

test('“it” is the picture that comes along, and no other file', () => {
  const sent = (file: SentFile) => newChat('Chat', { messages: [says('user', 'Make it smaller', { files: [file] })] })
  expect(changesPhoto('Make it smaller', sent(picture))).toBe(true)
  expect(changesPhoto('Make it smaller', sent({ name: 'a.txt', type: 'text/plain' }))).toBe(false)
})

test('a photo that isn’t here is spoken of all the same, and nothing is made up instead', () => {
  // Likely wishes are listed as they are, while each sure one is wrapped in an object with a wish
  // field.
  const names = (text: string) => read(text, newChat()).likely.map(({ name }) => name)
  // The sentence also asks for a new picture, yet the photo it starts from must still be among the
  // likely wishes.
  expect(names('Nimm das Foto von gestern und mach ein neues Bild daraus, mit Schnee')).toContain('photo')
  expect(names('Mal mir einen Fuchs im Schnee')).not.toContain('photo')
})

test('a picture that is to go is no line of a file, where only photos were sent', () => {
  const chat = newChat('Chat', { messages: [photo, says('assistant', 'A lake.'), says('user', 'x')] })
  // Nothing at all may be sure here, neither a change to the photo nor one to a file.
  expect(read('Delete the picture of the kite', chat).sure).toEqual([])
})

const sheet = { name: 'costs.xlsx' }
/**
 * The sheet came with an earlier question that has been answered, so the words that follow must
 * reach back to it.
 */
const asked = [says('user', 'What is the total?', { files: [sheet] }), says('assistant', '5')]
/**
 * A file that the assistant made is known by these fields of its message, not by an attachment.
 */
const made = { fileName: 'Monday.pptx', bareText: '# Monday' }
const slides = [says('user', 'Make slides'), says('assistant', 'Here it is', made)]

/** Whether the words alone say that a file is to be changed: with this one sent along, or behind these messages. */
function changesFile(text: string, messages: Chat['messages'], sent?: SentFile): boolean {
  const chat = newChat('Chat', { messages: [...messages, says('user', text, sent && { files: [sent] })] })
  // A second sure wish beside the change counts as a failure, and so does an empty list.
  const [first, ...others] = read(text, chat).sure
  return first?.wish.name === 'rework' && others.length === 0
}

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
  'Add a row to costs.xlsx',
])('“%s” changes a file that the chat holds', (text) => {
  // The same words count with the sheet in the chat and not in an empty one, even where they name
  // a file themselves.
  expect([changesFile(text, asked), changesFile(text, [])]).toEqual([true, false])
})

test.each(['Add a row for the insurance, 60 euros', 'Füge eine Zeile für die Miete hinzu'])(
  '“%s” may mean the file of an earlier question',
  (text) => {
    const { likely } = read(text, newChat('Chat', { messages: [...asked, says('user', text)] }))
    // Asks for no more than likely: these words name neither a file nor a column that is there
    // already.
    expect(likely.map(({ name }) => name)).toContain('rework')
  },
)

test.each([
  'Split this PDF in two',
  'Extract pages 2 to 4',
  'Tourne la page 2',
  'Drehe die zweite Seite',
  'Divide el PDF',
])('“%s” is done to the pages of the file', (text) => {
  const { sure, likely } = read(text, newChat('Chat', { messages: [...asked, says('user', text)] }))
  // Either degree will do here. The sure ones are unwrapped first, so that both lists can be
  // searched by name.
  expect([...sure.map(({ wish }) => wish), ...likely].map(({ name }) => name)).toContain('rework')
})

// Many of these begin like an order and are none: “Change of plans”, “Edit Piaf”, “Lower back
// pain”. Others ask for an answer, such as a sum or a summary. “Add two new rows” is too little
// for a sheet from an earlier question, but enough in the next table, where the sheet comes along.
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
  'Add two new rows',
  'Delete the invoice',
  'borra la factura',
])('“%s” changes none', (text) => {
  expect(changesFile(text, asked)).toBe(false)
})

// A file sent along makes short orders clear, but the object still decides: “Set the tax to 0.1”
// changes the sheet, “Set the alarm to 7” doesn't. Taking a page out is a change, unless it is to
// be given to the user.
test.each([
  ['Replace Bob with Alice', true],
  ['füge eine Zeile hinzu: Eimer, 9,50', true],
  ['Add two new rows', true],
  ['Añade una fila', true],
  ['Ajoute une ligne', true],
  ['Put the second slide first', true],
  ['Set the tax to 0.1', true],
  ['Color the header yellow', true],
  ['Färbe alle Beträge über 500 rot', true],
  ['Arredonda os valores', true],
  ['Take the second page out and give it to me', false],
  ['Take the second page out', true],
  ['Round about how much is that?', false],
  ['Set a timer to 10 minutes', false],
  ['Set the alarm to 7', false],
  ['Set it up for two people', false],
  ['Change the title to Costs and delete the last row', true],
  ['Fill in the form for Jonas Weiß, he is in the group Wölfe', true],
  ['Füll den Antrag für Jonas Weiß aus', true],
  ['Kannst du das bitte für Jonas ausfüllen?', true],
  ['Remplis-le pour Anne Petit, 7 ans', true],
  ['Compila il modulo per Anna', true],
  ['How do I fill in this form?', false],
  ['Muss ich das ausfüllen?', false],
  ['Add up the rows', false],
  ['Add the second column', false],
  ['Add the numbers in this row', false],
  ['Translate the document', false],
])('“%s” with a file changes it: %s', (text, expected) => {
  // The same words with a picture in place of the sheet must never count as a change to a file.
  expect([changesFile(text, [], sheet), changesFile(text, [], picture)]).toEqual([expected, false])
})

test.each([
  ...['Change the pay to 3,200 €', 'Ersetze Jo durch Joanna', '把工资改成三千二百', 'Add two more positions'],
  ...['Make the title shorter', 'Add a column for tax', 'Put the second slide first', 'Move slide 3 to the end'],
  ...['Mach den Titel kürzer', 'Füge eine Spalte für die Steuer hinzu', 'Verschieb die zweite Folie an den Anfang'],
  ...['Haz el título más corto', 'Pon la segunda diapositiva primero', 'Ajoute une colonne pour la TVA'],
  ...['把标题改短一点', 'Add a slide about costs', 'Füge eine Folie über Kosten hinzu', 'Add a pie chart'],
  ...['Delete the last slide', 'Translate the document into French', 'Make the second heading bold'],
])('“%s” changes what was just made', (text) => {
  // No file is sent along here: the slides that the assistant has just made are what the words are
  // about.
  expect(changesFile(text, slides)).toBe(true)
})

// Verbs like “put”, “move” and “make” also stand in the table above. Here they concern a list, a
// sandwich or the place where a file is kept, not what is in it.
test.each([
  ...['Make a table of the planets', 'Make me a sandwich', 'Put milk on the shopping list', 'What does slide 2 say?'],
  ...['Put the file into my Drive', 'Move this document to the archive', 'Pon el archivo en mi Drive'],
  ...['Mach eine Liste der Planeten', 'Thanks, that looks good', 'Translate "title" into French?', 'Thanks!'],
  'Change of plans: we meet at six',
])('“%s” is said of something else, also behind a file', (text) => {
  expect(changesFile(text, slides)).toBe(false)
})

test('a change that was stopped may be ordered again without the file', () => {
  const text = 'Change the price to 15'
  // The chat holds the order twice with no answer between. The sheet hangs on the first, and the
  // second must still find it.
  expect(changesFile(text, [says('user', text, { files: [sheet] })])).toBe(true)
})

test('one document of several is none that is changed', () => {
  expect(changesFile('Make one document of both files', slides)).toBe(false)
})

test.each([
  ['Use the offline model', true],
  ['Nimm das Offline-Modell', true],
  ['Usa el modelo sin conexión', true],
  ['Look at it with the model on my phone', true],
  ['Don’t use the offline model', false],
  ['What is the offline model?', false],
  ['I am offline', false],
])('“%s” has the picture looked at on the device: %s', (text, isSo) => {
  // An answer that still holds pictures to be looked at; without such a message the same words
  // order nothing.
  const waiting = says('assistant', 'Nobody could look.', { smolvlm: { images: ['data:x'], question: '' } })
  const offline = wishes.find(({ name }) => name === 'offline')!
  // Both must hold: the wish is sure, and it needs no further order.
  const orders = (chat: Chat) => offline.isSure!({}, text, chat) && offline.needsNoOrder!({}, text, chat)
  expect([newChat('A', { messages: [waiting] }), newChat()].map(orders)).toEqual([isSo, false])
})

const pdf = (name: string) => ({ name, type: 'application/pdf' })
/**
 * The filter leaves only wishes that take files. The names are joined with commas, so an empty
 * string means none, and a second wish beside the expected one would make the comparison fail.
 */
const settledBy = (text: string, files: SentFile[], before: Chat['messages'] = []) =>
  read(
    text,
    newChat('Chat', { messages: [...before, says('user', text, { files })] }),
    ({ takesFiles }) => takesFiles === true,
  )
    .sure.map(({ wish }) => wish.name)
    .join()

// “Merge” and “combine” count when they are about the files, not about columns or a summary.
// Questions and “don't” settle nothing, though a complaint that a file is too big does.
test.each([
  ['Merge them please', 'join'],
  ['Mach daraus eine Datei', 'join'],
  ['Réunis ces deux fichiers', 'join'],
  ['Metti insieme questi due', 'join'],
  ['把这两个合并', 'join'],
  ['This is too big to email, can you shrink it?', 'shrink'],
  ['Verkleinere das PDF auf unter 5 MB', 'shrink'],
  ['Este PDF pesa demasiado', 'shrink'],
  ['zip these', 'bundle'],
  ['Make a picture', ''],
  ['Compare them', ''],
  ['Merge the two columns', ''],
  ['Combine them into a summary', ''],
  ['Is this PDF too big for email?', ''],
  ['The text is too big', ''],
  ['What is in the zip?', ''],
  ['How do I merge them?', ''],
  ["Don't merge them", ''],
])('of two PDFs, “%s” wants: %s', (text, name) => {
  expect(settledBy(text, [pdf('a.pdf'), pdf('b.pdf')])).toBe(name)
  // Without files none of these sentences may settle on a wish, not even “zip these”.
  expect(settledBy(text, [])).toBe('')
})
