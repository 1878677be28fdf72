import { readFileSync } from 'node:fs'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { jsPDF } from 'jspdf'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { listCells } from '#files/office/change'
import { phone, test } from './support/app'
import { linesOfPdf, wordsOfPdf } from './support/read-pdf'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask } from './support/talk'

/** Presses the button of the last file card, and gives what the browser has saved. */
async function download(page: Page): Promise<{ name: string; bytes: Buffer<ArrayBuffer> }> {
  const saving = page.waitForEvent('download')
  await page.locator('[data-dl76]').last().click()
  const saved = await saving
  return { name: saved.suggestedFilename(), bytes: readFileSync(await saved.path()) }
}

test('a workbook is attached, and after a reload comes back with a changed column', async ({ page, models }) => {
  await page.goto('/')
  await page.locator('#fileInput').setInputFiles('tests/support/files/costs.xlsx')
  await page.locator('#filePreview').getByText('✓ Ready').waitFor()
  models.reply('It has 450 euros.')
  await ask(page, 'What is the total?')
  await answer(page, 'It has 450 euros.')
  await page.reload()
  models.when(({ system }) => system.startsWith('You are editing a file.'), 'C2 = 500\nC3 = 40')
  await ask(page, 'Change the third column: paint is 500, brushes are 40')
  await answer(page, 'Here is costs.xlsx with your edit')
  const { name, bytes } = await download(page)
  expect(name).toBe('costs.xlsx')
  expect(await listCells(new Blob([bytes]))).toContain('2 | Paint | 2026-03-14 | 500 | =C2/C4\n3 | Brushes |  | 40 |')
})

test('a PDF whose words change keeps its title, its table and its pages', async ({ page, models }) => {
  await page.goto('/')
  await page.locator('#fileInput').setInputFiles('tests/support/files/offer.pdf')
  await page.locator('#filePreview').getByText('✓ Ready').waitFor()
  models.when(({ system }) => system.includes('pages 2-5, 8'), 'text')
  models.when(({ system }) => system.startsWith('You are editing a file.'), 'all| eleven => twelve')
  await ask(page, 'Change the guarantee in offer.pdf from eleven to twelve years')
  await answer(page, 'Here is offer.pdf with your edit')
  const { bytes } = await download(page)
  expect(models.asked.at(-1)!.question).toMatch(/# Offer for the new roof[\s\S]*\| Tiles \| 8,640 € \|/)
  const pages = await linesOfPdf(new Blob([bytes]))
  expect(wordsOfPdf(pages).join(' ')).toContain('The guarantee lasts twelve years.')
})

test('a form that its office has locked is filled in, and its other pages stay', async ({ page, models }) => {
  await page.goto('/')
  await page.locator('#fileInput').setInputFiles('tests/support/files/camp.pdf')
  await page.locator('#filePreview').getByText('✓ Ready').waitFor()
  models.when(({ system }) => system.startsWith('You are editing a file.'), 'Text1 = Łukasz Weiß\nGruppe = Wölfe')
  await ask(page, 'Fill in camp.pdf for Łukasz Weiß, he is in the group Wölfe')
  await answer(page, 'Name des Kindes: Łukasz Weiß')
  const { bytes } = await download(page)
  expect(await linesOfPdf(new Blob([bytes]))).toHaveLength(2)
})

test('an answer becomes a PDF in Chinese, which is still there after a reload', async ({ page, models }) => {
  await page.goto('/')
  models.reply('# 每周报告\n\n这是一份**重要的**报告，说明我们这一周做了什么。')
  await ask(page, '写一份报告')
  await answer(page, '重要的')
  const { length } = models.asked
  await ask(page, '把这个做成PDF')
  await answer(page, '已与你的原文核对')
  // Nothing has to be written anew for it.
  expect(models.asked.slice(length).filter(({ stream }) => stream)).toEqual([])
  const made = await download(page)
  await page.reload()
  const kept = await download(page)
  expect(kept).toEqual(made)
  expect(wordsOfPdf(await linesOfPdf(new Blob([made.bytes]))).join('')).toContain(
    '这是一份重要的报告，说明我们这一周做了什么。',
  )
})

test('a text that is asked for as a PDF is written, laid out and handed over', async ({ page, models }) => {
  await page.goto('/')
  models.reply('# Cats\n\n- They sleep.\n- They hunt.')
  await ask(page, 'Create a PDF with two facts about cats')
  await answer(page, 'Here is Cats.pdf.')
  const { name, bytes } = await download(page)
  expect(name).toBe('Cats.pdf')
  expect(wordsOfPdf(await linesOfPdf(new Blob([bytes]))).join(' ')).toBe('Cats • They sleep. • They hunt.')
})

test('a project comes back as the archive that it came in, with one file mended', async ({ page, models }) => {
  const files = {
    'app/main.py': strToU8('print(1)\n'),
    'app/util.py': strToU8('x = 1\n'),
    'logo.bin': strToU8('\u0001'),
  }
  await page.goto('/')
  await page
    .locator('#fileInput')
    .setInputFiles({ name: 'app.zip', mimeType: 'application/zip', buffer: Buffer.from(zipSync(files)) })
  await page.locator('#filePreview').getByText('✓ 3 files').waitFor()
  models.when(({ system }) => system.startsWith('You find the files'), 'That would be `app/main.py`.')
  models.when(({ system }) => system.startsWith('You are editing a file.'), '1| print(2)')
  await ask(page, 'Fix the bug in this project')
  await answer(page, 'Here is app.zip with your change in app/main.py')
  const { name, bytes } = await download(page)
  expect(name).toBe('app.zip')
  expect(unzipSync(bytes)).toEqual({ ...files, 'app/main.py': strToU8('print(2)\n') })
})

test('photos in any form come into the slides that are made of them', async ({ page, models }) => {
  const logo =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20"><circle cx="20" cy="10" r="9" fill="#0a6"/></svg>'
  await page.goto('/')
  await page.locator('#fileInput').setInputFiles([
    { name: 'photo.webp', mimeType: 'image/webp', buffer: readFileSync('tests/support/files/photo.webp') },
    { name: 'logo.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(logo) },
  ])
  await expect.poll(() => page.locator('#filePreview').getByText('✓').count()).toBe(2)
  models.reply('# Club\n\n## Boats\n\n![A boat](picture1)\n\n## Logo\n\n![Logo](picture2)')
  await ask(page, 'Make a presentation about our club with these pictures')
  await answer(page, 'Here is Club.pptx.')
  const deck = unzipSync((await download(page)).bytes)
  const pictures = Object.keys(deck).filter((path) => path.startsWith('ppt/media/'))
  expect(pictures).toEqual(['ppt/media/image1.png', 'ppt/media/image2.png'])
  for (const path of pictures) expect(Buffer.from(deck[path]!).subarray(1, 4).toString()).toBe('PNG')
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
const photo = (page: Page, width: number, height: number) =>
  page.evaluate(
    ([width, height]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      const pen = canvas.getContext('2d')!
      const pixels = pen.createImageData(width!, height!)
      const { data } = pixels
      for (let at = 0; at < data.length; at += 1) {
        data[at] = at % 4 === 3 ? 255 : (at < data.length / 2 ? 190 : 20) + ((at * 7919) % 251) / 5
      }
      pen.putImageData(pixels, 0, 0)
      return canvas.toDataURL('image/jpeg', 0.95)
    },
    [width, height],
  )

test('photos become one PDF, and one that can’t be opened here is named', async ({ page }) => {
  await page.goto('/')
  const bytes = Buffer.from((await photo(page, 3000, 2000)).split(',')[1]!, 'base64')
  const files = ['a.jpg', 'b.jpg'].map((name) => ({ name, mimeType: 'image/jpeg', buffer: bytes }))
  await page.locator('#fileInput').setInputFiles(files)
  await expect.poll(() => page.locator('#filePreview').getByText('✓ Ready').count()).toBe(2)
  await ask(page, 'Make one PDF out of these')
  await answer(page, /Here is Vexora-Images\.pdf/)
  expect(await linesOfPdf(new Blob([(await download(page)).bytes]))).toHaveLength(2)
  const buffer = readFileSync('tests/support/files/photo.heic')
  await page.locator('#fileInput').setInputFiles({ name: 'IMG_3.heic', mimeType: 'image/heic', buffer })
  await page.locator('#filePreview').getByText('send it as JPG').waitFor()
  await ask(page, 'Make a PDF out of this')
  await answer(page, /IMG_3\.heic can't be opened on this device/)
})

test('a PDF with photos gets smaller and keeps its words, and is joined with a later one', async ({ page, models }) => {
  await page.goto('/')
  const bytes = Buffer.from((await photo(page, 3000, 2000)).split(',')[1]!, 'base64')
  const paper = new jsPDF()
  paper.text('The roof leaks.', 20, 20)
  paper.addImage(`data:image/jpeg;base64,${bytes.toString('base64')}`, 'JPEG', 20, 40, 150, 100)
  const buffer = Buffer.from(paper.output('arraybuffer'))
  await page.locator('#fileInput').setInputFiles({ name: 'roof.pdf', mimeType: 'application/pdf', buffer })
  await page.locator('#filePreview').getByText('✓ Ready').waitFor()
  await ask(page, 'This is too big to email, can you shrink it?')
  await answer(page, /Here is roof\.pdf/)
  const smaller = await download(page)
  expect(smaller.bytes.length).toBeLessThan(buffer.length * 0.9)
  const pages = await linesOfPdf(new Blob([smaller.bytes]))
  expect([pages.length, wordsOfPdf(pages)]).toEqual([1, ['The roof leaks.']])

  await page.locator('#fileInput').setInputFiles('tests/support/files/offer.pdf')
  await page.locator('#filePreview').getByText('✓ Ready').waitFor()
  await ask(page, 'Merge them please')
  await answer(page, /Here is Joined\.pdf/)
  const joined = await linesOfPdf(new Blob([(await download(page)).bytes]))
  expect(wordsOfPdf(joined).join(' ')).toMatch(/^The roof leaks\. .*Offer for the new roof/s)
  expect(models.asked.filter(({ stream }) => stream)).toEqual([])
})
