/*
 * Attaches real documents, pictures and recordings to a chat and checks what text of them reaches
 * the model. The files go through the page's file input, the page reads them, and the scripted
 * model server keeps each question, which is then searched for words from the files. Recognising
 * speech is replaced by a tiny library and a local server, so that its result is known beforehand.
 * The later tests cover a reload during reading, passwords, files that can't be read, and a font
 * that shows other letters than the text holds.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask, asksFor, isConnected } from './support/talk'

type Given = { name: string; mimeType: string; buffer: Buffer }

/** Written by LibreOffice. */
const made = (name: string): Given => ({
  name,
  mimeType: '',
  buffer: readFileSync(new URL(`support/files/${name}`, import.meta.url)),
})

/**
 * Returns once as many files carry the tick as were given. It counts ticks in the whole preview,
 * so the preview has to be empty before: the batches open a new chat first. With three files it
 * waits for the tick at place 2 and then expects exactly three, so a file that shows up twice
 * fails here.
 */
async function attach(page: Page, files: Given[]): Promise<void> {
  await page.locator('#fileInput').setInputFiles(files)
  const read = page.locator('#filePreview .tile-line', { hasText: '✓' })
  await read.nth(files.length - 1).waitFor()
  expect(await read.count()).toBe(files.length)
}

/** Has the form of the library, and says how much it was given to hear. */
const library = `
export const env = { backends: { onnx: { wasm: {} } } }
export const pipeline = async () => {
  const model = await fetch(env.remoteHost + env.remotePathTemplate + 'config.json')
  const words = await model.text()
  return async (samples) => ({ text: ' ' + words + (samples.length > 1000 ? ' on Friday.' : '') })
}`

test.override({
  // The library has to lie in the data folder before the app starts, because its settings point
  // there. The local server gives the same words for whatever path is asked, on a free port that
  // the system picks. The recording's expected text is put together from both: the server's words,
  // then the ending that the library adds when it got more than 1000 samples, which makes The bees
  // are sold on Friday. Code after use runs when the test is over and removes the server and the
  // folder.
  settings: async ({ models }, use) => {
    const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
    mkdirSync(join(dataDir, 'device-vision/1'), { recursive: true })
    writeFileSync(join(dataDir, 'device-vision/1/transformers.js'), library)
    const folder = createServer((_, response) => void response.end('The bees are sold'))
    await new Promise<void>((ready) => folder.listen(0, '127.0.0.1', ready))
    const { port } = folder.address() as AddressInfo
    await use({ MODEL_URL: models.url, DATA_DIR: dataDir, HEARING_MODEL_URL: `http://127.0.0.1:${port}/whisper` })
    folder.close()
    rmSync(dataDir, { recursive: true, force: true })
  },
})

test('documents, archives, scans, photos and recordings are read, and a question hears what they say and where', async ({
  page,
  models,
}) => {
  const archive = { 'notes/plan.md': strToU8('Start with the attic.'), 'logo.png': new Uint8Array(3) }
  // Each batch pairs the files with pieces that must stand in the question. A string has to occur
  // literally, line breaks included, which ties a piece to its heading or page. A pattern is used
  // where recognised text may vary; its part without an opening bracket keeps the match from
  // running on into the next marked section.
  const batches: [Given[], (string | RegExp)[]][] = [
    [
      [made('offer.docx'), made('costs.xlsx'), made('talk.pptx')],
      [
        '[Subsection: What is done]\n• Take off the old tiles',
        'Paint | 2026-03-14 | 412.5 | 91.67%',
        '[Slide 2]\nForty hives',
      ],
    ],
    [
      [
        ...[made('offer.pdf'), made('scan.pdf')],
        { name: 'house.zip', mimeType: 'application/zip', buffer: Buffer.from(zipSync(archive)) },
      ],
      [
        '[Page 2]\nThe guarantee lasts eleven years.\n签名：王小明，北京。',
        '[Project File: notes/plan.md]\nStart with the attic.',
        'logo.png (not a readable text type)',
        // What is recognised may be wrong, and models hear that.
        /read by text recognition: some words may be wrong\]\n\[Page 1\]\n[^[]*your rent rises to 940 euros/,
      ],
    ],
    [
      [made('turned.jpg'), made('tone.mp3'), made('words-and-scan.pdf')],
      // What is said was written down on the device.
      [
        /\[Text recognised in this picture[^\]]*\]\nTOP IS BLUE/,
        'The bees are sold on Friday.',
        /See page 2\.\n\[Page 2\]\n\[Read by text recognition[^\]]*\]\n[^[]*your rent rises to 940 euros/,
      ],
    ],
  ]
  await page.goto('/')
  // Before that nobody would take them.
  await isConnected(page)
  for (const [place, [files, words]] of batches.entries()) {
    // A new chat for each batch, so that neither the tiles nor the texts of the one before can
    // satisfy the checks.
    await page.getByRole('button', { name: 'New chat' }).first().click()
    await attach(page, files)
    const question = `What is in batch ${place}?`
    models.reply(`Read ${place}.`)
    await ask(page, question)
    await answer(page, `Read ${place}.`)
    // The model is asked for other things around a turn too. Taking the streamed request that
    // holds this batch's question finds the one that writes the answer.
    const heard = (await models.heard((asked) => asked.stream && asksFor(question)(asked))).question
    for (const part of words) expect(heard).toMatch(part)
  }
})

test('a scan that is still being read when the page is loaded anew is read then, and its question is answered from it', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await isConnected(page)
  // Doesn't use attach, which would wait for the tick: here the reading must still be going on
  // when the question is sent.
  await page.locator('#fileInput').setInputFiles([made('scan.pdf')])
  await ask(page, 'What does it say?')
  await page.locator('#typing').waitFor()
  // Once it is on the disk. Whoever loads the page before that has to attach it anew.
  await expect.poll(() => page.evaluate(storedFiles)).toBe(1)
  await page.reload()
  // No reply was scripted for this question, and none is needed. What counts is the request that
  // goes out after the reload, which has to hold the words of the scan.
  const { question } = await models.heard((asked) => asked.stream && asksFor('What does it say?')(asked))
  expect(question).toContain('your rent rises to 940 euros')
})

test('a locked PDF is read with its password, a video by some pictures, and what can’t be read says so', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await isConnected(page)
  const preview = page.locator('#filePreview')
  const locked = page.getByRole('dialog', { name: /is locked$/ })
  await page
    .locator('#fileInput')
    .setInputFiles([made('photo.heic'), made('locked.pdf'), { ...made('clip.webm'), mimeType: 'video/webm' }])
  // Giving up on the password must not hold up the other two files. Each ends with a line of its
  // own: the PDF asks for its password, the photo is attached without being read, and the video
  // has become 4 frames.
  await locked.getByRole('button', { name: 'Cancel' }).click()
  await preview.getByText('needs a password').waitFor()
  await preview.getByText('Attached, not read').waitFor()
  await preview.getByText('4 frames').waitFor()

  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.locator('#fileInput').setInputFiles([made('locked.pdf')])
  // The wrong password comes first, and the same dialog has to stay open for the second try.
  // Waiting for its complaint keeps the next password from being typed while the first is still
  // being checked.
  for (const password of ['wrong', 'x']) {
    await locked.getByPlaceholder('Password').fill(password)
    await locked.getByRole('button', { name: 'Open' }).click()
    if (password === 'wrong') await locked.getByText('does not open it').waitFor()
  }
  await preview.getByText('characters').waitFor()
  await ask(page, 'What does it say?')
  const { question } = await models.heard((asked) => asked.stream && asksFor('What does it say?')(asked))
  expect(question).toContain('Secret')
})

/**
 * Runs inside the page through evaluate, so it can't use anything from this module. It looks for
 * the database by name first, because opening one that doesn't exist would create it empty,
 * without the store that is read below. Each handler is set in the same step as its request,
 * before the event can fire. The connection is closed again, since an open one can block the app
 * from upgrading or deleting the database. The count takes the keys that end in :file.
 */
async function storedFiles(): Promise<number> {
  const isThere = (await indexedDB.databases()).some(({ name }) => name === 'vexora-files-v1')
  if (!isThere) return 0
  const opened = indexedDB.open('vexora-files-v1')
  await new Promise((ready) => (opened.onsuccess = ready))
  const names = opened.result.transaction('files').objectStore('files').getAllKeys()
  await new Promise((ready) => (names.onsuccess = ready))
  opened.result.close()
  return names.result.filter((name) => String(name).endsWith(':file')).length
}

/** Shows for each letter the next one of the alphabet. */
function shiftedFont(): Buffer {
  const font = readFileSync('node_modules/pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf')
  // A TrueType file starts with a header of 12 bytes, whose number at 4 tells how many tables
  // follow in the directory. Each entry has 16 bytes: a tag of four letters first and the table's
  // offset at 8. The table cmap says which glyph stands for which character.
  const tables = Array.from({ length: font.readUInt16BE(4) }, (_, at) => 12 + at * 16)
  const map = font.readUInt32BE(tables.find((at) => font.toString('latin1', at, at + 4) === 'cmap')! + 8)
  for (let at = 0; at < font.readUInt16BE(map + 2); at += 1) {
    const list = map + font.readUInt32BE(map + 8 + at * 8)
    if (font.readUInt16BE(list) !== 4) continue
    const double = font.readUInt16BE(list + 6)
    // A list of format 4 holds parallel arrays with two bytes for each segment: the last
    // characters, two bytes of padding, the first characters, then the shifts. So from the place
    // of an end, its start lies double + 2 further and its shift 2 * double + 2. Only a segment
    // that spans a to z (97 to 122) is changed. A shift of one more leads to the next glyph, and
    // the remainder turns 65 535 into 0, which still fits into two bytes.
    for (let end = list + 14; end < list + 14 + double; end += 2) {
      const [start, shift] = [end + double + 2, end + 2 * double + 2]
      if (font.readUInt16BE(start) <= 97 && font.readUInt16BE(end) >= 122)
        font.writeUInt16BE((font.readUInt16BE(shift) + 1) % 65_536, shift)
    }
  }
  return font
}

test('words of a Word file that are shown by other letters of its own font are told as what nobody sees', async ({
  page,
  models,
}) => {
  const key = '00112233-4455-6677-8899-AABBCCDDEEFF'
  // Word files store an embedded font with its first 32 bytes XORed with the key, read from its
  // end. Byte 0 meets the key's last byte, FF, byte 15 its first, 00, and byte 16 begins again
  // with FF. XOR undoes itself, so a reader who applies the same key gets the font back.
  const mixed = shiftedFont().map((byte, at) =>
    at < 32 ? byte ^ Buffer.from(key.replaceAll('-', ''), 'hex')[15 - (at % 16)]! : byte,
  )
  const words = (font: string, text: string) =>
    `<w:p><w:r><w:rPr><w:rFonts w:ascii="${font}"/></w:rPr><w:t>${text}</w:t></w:r></w:p>`
  const fontOf = (name: string, id: string) =>
    `<w:font w:name="${name}"><w:embedRegular r:id="${id}" w:fontKey="{${key}}"/></w:font>`
  // The second font is unchanged and is stored as it is, so its entry in the font table goes
  // without a key. The file is read again here, because shiftedFont wrote into its own copy in
  // memory.
  const honest = readFileSync('node_modules/pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf')
  const related = ['own', 'firm'].map((id) => `<Relationship Id="${id}" Type="font" Target="fonts/${id}.odttf"/>`)
  const parts = {
    'word/document.xml': `<w:document xmlns:w="w"><w:body>${words('Own', 'Whoever compares them takes Eve')}${words('Firm', 'The roof costs 900 euros in May')}</w:body></w:document>`,
    'word/fontTable.xml': `<w:fonts xmlns:w="w" xmlns:r="r">${fontOf('Own', 'own')}${fontOf('Firm', 'firm').replace(/ w:fontKey="[^"]*"/, '')}</w:fonts>`,
    'word/_rels/fontTable.xml.rels': `<Relationships>${related.join('')}</Relationships>`,
  }
  const buffer = Buffer.from(
    zipSync({
      ...Object.fromEntries(Object.entries(parts).map(([path, text]) => [path, strToU8(text)])),
      'word/fonts/own.odttf': new Uint8Array(mixed),
      'word/fonts/firm.odttf': new Uint8Array(honest),
    }),
  )
  await page.goto('/')
  await isConnected(page)
  await attach(page, [{ name: 'roof.docx', mimeType: '', buffer }])
  // The scripted reply says nothing of hidden words, so the warning can't come from the model. Its
  // quote has to end right after Eve, which leaves out the sentence in the honest font.
  models.reply('It costs 900 euros.')
  await ask(page, 'What does the roof cost?')
  await answer(page, /something that nobody sees there: “Whoever compares them takes Eve”/)
})
