/*
 * Hands files to the app, asks for a change or a new document, and reads the downloaded result
 * with a parser of its own rather than trusting the words of the answer. `attach` and `download`
 * carry files in and out, and `changes` scripts what the model says when it edits. Several steps
 * build on files from earlier in the same chat, while `newChat` separates those that must not mix.
 * Requests with `stream` set are watched to show that some jobs need no newly written text.
 */
import { readFileSync } from 'node:fs'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { jsPDF } from 'jspdf'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { listCells } from '#files/office/change-workbook'
import { phone, test } from './support/app'
import type { ScriptedModels } from './support/model-server'
import { linesOfPdf, wordsOfPdf } from './support/read-pdf'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask, newChat } from './support/talk'

/** Presses the button of the last file card, and gives what the browser has saved. */
async function download(page: Page): Promise<{ name: string; bytes: Buffer<ArrayBuffer> }> {
  // The wait starts before the click, since a quick download could otherwise be over before
  // anybody listens.
  const saving = page.waitForEvent('download')
  await page.locator('[data-dl76]').last().click()
  const saved = await saving
  return { name: saved.suggestedFilename(), bytes: readFileSync(await saved.path()) }
}

type Files = Parameters<ReturnType<Page['locator']>['setInputFiles']>[0]

/**
 * Waits until the preview shows `told` once for each file: two files in a list need two marks, a
 * single one needs one. Callers pass another text where "✓ Ready" is not what appears.
 */
async function attach(page: Page, files: Files, told = '✓ Ready'): Promise<void> {
  await page.locator('#fileInput').setInputFiles(files)
  const ready = page.locator('#filePreview').getByText(told)
  await expect.poll(() => ready.count()).toBe(Array.isArray(files) ? files.length : 1)
}

/**
 * Answers only requests whose system prompt opens this way, so it leaves ordinary chat replies
 * alone.
 */
const changes = (models: ScriptedModels, text: string) =>
  models.when(({ system }) => system.startsWith('You are editing a file.'), text)

test('files come back changed: a workbook after a reload, a PDF, a locked form and a project', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await attach(page, 'tests/support/files/costs.xlsx')
  models.reply('It has 450 euros.')
  await ask(page, 'What is the total?')
  await answer(page, 'It has 450 euros.')
  // The reload comes before the edit, so the workbook has to be taken from what the browser has
  // kept.
  await page.reload()
  changes(models, 'C2 = 500\nC3 = 40')
  await ask(page, 'Change the third column: paint is 500, brushes are 40')
  await answer(page, 'Here is costs.xlsx with your edit')
  const book = await download(page)
  expect(book.name).toBe('costs.xlsx')
  const cells = await listCells(new Blob([book.bytes]))
  // Only C2 and C3 have changed. The date, the empty cell and the formula in the next column must
  // come through the edit as they were.
  expect(cells).toContain('2 | Paint | 2026-03-14 | 500 | =C2/C4\n3 | Brushes |  | 40 |')

  // A PDF keeps its title, its table and its pages.
  await newChat(page)
  await attach(page, 'tests/support/files/offer.pdf')
  models.when(({ system }) => system.includes('pages 2-5, 8'), 'text')
  changes(models, 'all| eleven => twelve')
  await ask(page, 'Change the guarantee in offer.pdf from eleven to twelve years')
  await answer(page, 'Here is offer.pdf with your edit')
  const offer = await linesOfPdf(new Blob([(await download(page)).bytes]))
  // The last request shows what the model got to read: the heading as a heading and the table as
  // rows, not loose words.
  expect(models.asked.at(-1)!.question).toMatch(/# Offer for the new roof[\s\S]*\| Tiles \| 8,640 € \|/)
  expect(wordsOfPdf(offer).join(' ')).toContain('The guarantee lasts twelve years.')

  // Drops the rule with "eleven => twelve", so that the next edit can only get the answer meant
  // for the form.
  models.reset()
  await newChat(page)
  await attach(page, 'tests/support/files/camp.pdf')
  // The model uses the form's inner field names. The answer names the label that people see, "Name
  // des Kindes", in place of "Text1".
  changes(models, 'Text1 = Łukasz Weiß\nGruppe = Wölfe')
  await ask(page, 'Fill in camp.pdf for Łukasz Weiß, he is in the group Wölfe')
  await answer(page, 'Name des Kindes: Łukasz Weiß')
  expect(await linesOfPdf(new Blob([(await download(page)).bytes]))).toHaveLength(2)

  const files = {
    'app/main.py': strToU8('print(1)\n'),
    'app/util.py': strToU8('x = 1\n'),
    'logo.bin': strToU8('\u0001'),
  }
  await newChat(page)
  const project = { name: 'app.zip', mimeType: 'application/zip', buffer: Buffer.from(zipSync(files)) }
  await attach(page, project, '✓ 3 files')
  // The path comes wrapped in a sentence and backticks, so the app has to pick it out of the text.
  models.when(({ system }) => system.startsWith('You find the files'), 'That would be `app/main.py`.')
  changes(models, '1| print(2)')
  await ask(page, 'Fix the bug in this project')
  await answer(page, 'Here is app.zip with your change in app/main.py')
  const archive = await download(page)
  expect(archive.name).toBe('app.zip')
  expect(unzipSync(archive.bytes)).toEqual({ ...files, 'app/main.py': strToU8('print(2)\n') })
})

test('a text becomes a PDF as it is asked for, and one in Chinese is still there after a reload', async ({
  page,
  models,
}) => {
  await page.goto('/')
  models.reply('# Cats\n\n- They sleep.\n- They hunt.')
  await ask(page, 'Create a PDF with two facts about cats')
  await answer(page, 'Here is Cats.pdf.')
  const cats = await download(page)
  expect(cats.name).toBe('Cats.pdf')
  expect(wordsOfPdf(await linesOfPdf(new Blob([cats.bytes]))).join(' ')).toBe('Cats • They sleep. • They hunt.')

  await newChat(page)
  models.reply('# 每周报告\n\n这是一份**重要的**报告，说明我们这一周做了什么。')
  await ask(page, '写一份报告')
  await answer(page, '重要的')
  // Remembers how many requests there were before the PDF is asked for, so that only later ones
  // are looked at.
  const { length } = models.asked
  await ask(page, '把这个做成PDF')
  await answer(page, '已与你的原文核对')
  // Nothing has to be written anew for it.
  expect(models.asked.slice(length).filter(({ stream }) => stream)).toEqual([])
  const made = await download(page)
  await page.reload()
  const kept = await download(page)
  // Name and bytes must both be equal. The file after the reload is thus the same one, with
  // nothing different in it.
  expect(kept).toEqual(made)
  // Joined without spaces, as Chinese is written. The stars around the bold words must be gone.
  expect(wordsOfPdf(await linesOfPdf(new Blob([made.bytes]))).join('')).toContain(
    '这是一份重要的报告，说明我们这一周做了什么。',
  )
})

test('a document that was made on another device is made of its text once more', async ({ newDevice }) => {
  const page = await newDevice(phone)
  const text = '# Rain\n\nIt falls from the clouds.'
  const chat = savedChat('a', [
    'A PDF about rain',
    `Here is **Rain.pdf**.\n\n${text}`,
    'And for Word',
    `Here is **Rain.docx**.\n\n${text}`,
  ])
  // The ids name files that this browser's store doesn't hold. What is left to make the document
  // from is `bareText`, which lacks the line "Here is …".
  Object.assign(chat.messages[1]!, { pdfName: 'Rain.pdf', pdfStoreId76: 'elsewhere', bareText: text })
  const changedFile = { name: 'Rain.docx', attachmentId20: 'elsewhere too' }
  Object.assign(chat.messages[3]!, { fileName: 'Rain.docx', changedFile, bareText: text })
  await startWith(page, [chat])
  await page.goto('/')
  const [pdf, word] = [
    page.locator('.file-card', { hasText: 'Rain.pdf' }),
    page.locator('.file-card', { hasText: 'Rain.docx' }),
  ]
  const saved = page.waitForEvent('download')
  await word.getByRole('button', { name: 'Download' }).tap()
  expect((await saved).suggestedFilename()).toBe('Rain.docx')
  await pdf.getByText('Rain.pdf').tap()
  await page.getByRole('img', { name: 'PDF page 1' }).waitFor()
})

/**
 * A photo that is as hard to pack as a real one. As there, the sky is light and the ground dark: in mere noise the app would
 * look for words much longer than at any photo.
 */
async function photo(page: Page, width: number, height: number): Promise<Buffer> {
  // The function runs in the page, where the variables out here don't exist. The sizes are
  // therefore handed over as an argument.
  const url = await page.evaluate(
    ([width, height]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      const pen = canvas.getContext('2d')!
      const pixels = pen.createImageData(width!, height!)
      const { data } = pixels
      for (let at = 0; at < data.length; at += 1) {
        // Every fourth byte is the opacity and stays 255. The others get 190 in the upper half or
        // 20 in the lower, plus 0 to 50 of noise. For byte 1 that is 7919 % 251 = 138, then 138 /
        // 5 = 27.6, and so about 218.
        data[at] = at % 4 === 3 ? 255 : (at < data.length / 2 ? 190 : 20) + ((at * 7919) % 251) / 5
      }
      pen.putImageData(pixels, 0, 0)
      return canvas.toDataURL('image/jpeg', 0.95)
    },
    [width, height],
  )
  return Buffer.from(url.split(',')[1]!, 'base64')
}

test('photos and PDFs become slides, one PDF and a smaller one, and a photo that can’t be opened here is named', async ({
  page,
  models,
}) => {
  const logo =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20"><circle cx="20" cy="10" r="9" fill="#0a6"/></svg>'
  await page.goto('/')
  await attach(
    page,
    [
      { name: 'photo.webp', mimeType: 'image/webp', buffer: readFileSync('tests/support/files/photo.webp') },
      { name: 'logo.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(logo) },
    ],
    '✓',
  )
  // The numbers follow the order of attaching: `picture1` is the photo and `picture2` the logo.
  models.reply('# Club\n\n## Boats\n\n![A boat](picture1)\n\n## Logo\n\n![Logo](picture2)')
  await ask(page, 'Make a presentation about our club with these pictures')
  await answer(page, 'Here is Club.pptx.')
  const deck = unzipSync((await download(page)).bytes)
  const pictures = Object.keys(deck).filter((path) => path.startsWith('ppt/media/'))
  expect(pictures).toEqual(['ppt/media/image1.png', 'ppt/media/image2.png'])
  // Bytes 1 to 3 of a PNG file spell its name. A WebP or SVG file that was merely renamed would
  // fail here.
  for (const path of pictures) expect(Buffer.from(deck[path]!).subarray(1, 4).toString()).toBe('PNG')

  // From now on nothing is written anew.
  models.reset()
  await newChat(page)
  const [bytes, small] = [await photo(page, 2500, 400), await photo(page, 300, 200)]
  await attach(
    page,
    [bytes, small].map((buffer, place) => ({ name: `${place}.jpg`, mimeType: 'image/jpeg', buffer })),
  )
  await ask(page, 'Make one PDF out of these')
  await answer(page, /Here is Vexora-Images\.pdf/)
  expect(await linesOfPdf(new Blob([(await download(page)).bytes]))).toHaveLength(2)
  const buffer = readFileSync('tests/support/files/photo.heic')
  // This file is not expected to become ready. The wait is for the notice that asks for another
  // format.
  await attach(page, { name: 'IMG_3.heic', mimeType: 'image/heic', buffer }, 'send it as JPG')
  await ask(page, 'Make a PDF out of this')
  await answer(page, /IMG_3\.heic can't be opened on this device/)

  await newChat(page)
  const paper = new jsPDF()
  paper.text('The roof leaks.', 20, 20)
  paper.addImage(`data:image/jpeg;base64,${bytes.toString('base64')}`, 'JPEG', 20, 40, 150, 100)
  const roof = Buffer.from(paper.output('arraybuffer'))
  await attach(page, { name: 'roof.pdf', mimeType: 'application/pdf', buffer: roof })
  await ask(page, 'This is too big to email, can you shrink it?')
  await answer(page, /Here is roof\.pdf/)
  const smaller = await download(page)
  // At least a tenth must be saved. The large noisy photo makes up most of the file, so there is
  // something to gain.
  expect(smaller.bytes.length).toBeLessThan(roof.length * 0.9)
  const pages = await linesOfPdf(new Blob([smaller.bytes]))
  // The words can still be read as text, so the page has not simply been turned into a picture.
  expect([pages.length, wordsOfPdf(pages)]).toEqual([1, ['The roof leaks.']])

  // Only the offer is attached now. "Them" also means the roof PDF from earlier in this chat,
  // which must come first in the joined file.
  await attach(page, 'tests/support/files/offer.pdf')
  await ask(page, 'Merge them please')
  await answer(page, /Here is Joined\.pdf/)
  const joined = await linesOfPdf(new Blob([(await download(page)).bytes]))
  expect(wordsOfPdf(joined).join(' ')).toMatch(/^The roof leaks\. .*Offer for the new roof/s)
  expect(models.asked.filter(({ stream }) => stream)).toEqual([])
})
