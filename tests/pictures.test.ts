/*
 * Follows pictures through the chat in two settings: with a model that sees, and with one that
 * doesn't. The first test reads the recorded requests to check the size of a screenshot, its place
 * in the next question and a later retry of a failed look. The second lets photos be changed in
 * the browser, and `changed` measures the results by their sides and two corner pixels. Each edit
 * there works on the picture left by the step before, so the order of the steps matters.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { sizeInFile } from '#photos/size-in-file'
import { test } from './support/app'
import type { Asked } from './support/model-server'
import { answer, ask, asksFor } from './support/talk'

/** A blue upper half with words on it, and a red lower one. */
const photo = {
  name: 'wall.jpg',
  mimeType: 'image/jpeg',
  buffer: readFileSync(new URL('support/files/turned.jpg', import.meta.url)),
}

async function attach(page: Page, file: typeof photo): Promise<void> {
  await page.locator('#fileInput').setInputFiles([file])
  await page.locator('#filePreview').getByText('✓').waitFor()
}

/**
 * The model may be asked other things with the same words in them; only the streamed request
 * counts as the one for the answer.
 */
const toAnswer = (question: string) => (asked: Asked) => asked.stream && asksFor(question)(asked)
/**
 * Gives the number of JPEGs for each message: cutting a text at the marker yields one part more
 * than there are markers, so no picture gives 1 - 1 = 0. PNGs aren't counted.
 */
const picturesIn = ({ messages }: Asked) =>
  messages.map(({ content }) => JSON.stringify(content).split('data:image/jpeg;base64').length - 1)

test('a model that sees gets screenshots large enough to be read, has them in mind for the next question, and looks at a photo later if it must', async ({
  page,
  models,
  expectError,
}) => {
  expectError(/503/)
  models.sees = true
  await page.goto('/')
  const screenshot = await page.evaluate(() => {
    const surface = Object.assign(document.createElement('canvas'), { width: 2560, height: 1440 })
    const pen = surface.getContext('2d')!
    pen.fillStyle = '#fff'
    pen.fillRect(0, 0, 2560, 1440)
    pen.fillStyle = '#000'
    pen.font = '40px sans-serif'
    pen.fillText('The build failed in line 5150 of roof.ts', 200, 300)
    // A data URL is a header, a comma and the base64 text; only the last part can be turned into a
    // file.
    return surface.toDataURL().split(',')[1]!
  })
  await attach(page, { name: 'log.png', mimeType: 'image/png', buffer: Buffer.from(screenshot, 'base64') })
  models.reply('In line 5150.', 'In roof.ts.')
  await ask(page, 'Where did it fail?')
  await answer(page, 'In line 5150.')
  const first = await models.heard(toAnswer('Where did it fail?'))
  // With the words in it beside it.
  const heard = JSON.stringify(first.messages)
  expect(heard).toContain('build failed in line 5150')
  const picture = Buffer.from(/data:image\/png;base64,([^"]+)/.exec(heard)![1]!, 'base64')
  // The screenshot was drawn at 2560 by 1440. Scaled by 0.8 it is 2048 by 1152, so the proportions
  // are kept.
  expect(sizeInFile(picture)).toEqual({ width: 2048, height: 1152 })
  await ask(page, 'And in which file?')
  await answer(page, 'In roof.ts.')
  const second = await models.heard(toAnswer('And in which file?'))
  // In its old place, so that a model at home needn't look anew.
  expect(second.messages.slice(0, first.messages.length)).toEqual(first.messages)

  await page.locator('#chatsPanelNew175').click()
  // The rule reads this variable anew at each request, so flipping it later brings the model back
  // without another rule.
  let isDown = true
  models.when(asksFor('What is on this photo?'), () => (isDown ? { status: 503 } : 'A wall, blue and red.'))
  await attach(page, photo)
  await ask(page, 'What is on this photo?')
  await answer(page, /could not look at that picture.*I'll keep this photo/s)
  expect(picturesIn(await models.heard(toAnswer('What is on this photo?'))).at(-1)).toBe(1)
  isDown = false
  // Puts the waiting photo's next attempt at time 0, so that it is already due when the page loads
  // and the test needn't sit out the delay.
  await page.evaluate((key) => {
    const [kept] = JSON.parse(localStorage.getItem(key)!)
    localStorage.setItem(key, JSON.stringify([{ ...kept, nextTryAt: 0 }]))
  }, 'vexora_vision_queue61')
  await page.reload()
  await answer(page, /Here is what I can see in that photo now:.*A wall, blue and red\./s)
  // The queue has to be empty before the next reload. Otherwise a photo still waiting could be
  // looked at again, and the count of one below would mean nothing.
  await page.waitForFunction(() => localStorage.getItem('vexora_vision_queue61') === '[]')
  await page.reload()
  await answer(page, /A wall, blue and red\./)
  await expect.poll(() => page.locator('.message.assistant', { hasText: 'A wall, blue and red.' }).count()).toBe(1)
})

/** The picture in the newest answer, as the browser draws it: its sides and the colours at two corners. */
async function changed(page: Page, text: string) {
  await answer(page, text)
  const picture = page.locator('.message.assistant', { hasText: text }).locator('.img-card img')
  return picture.evaluate(async (shown: HTMLImageElement) => {
    // Drawing needs the pixels, so the image must be fully decoded first. The samples lie two
    // pixels inside the corners: in a picture 400 wide, x is 2 and 397.
    await shown.decode()
    const { naturalWidth: width, naturalHeight: height } = shown
    const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
    pen.drawImage(shown, 0, 0)
    const colorAt = (x: number, y: number) => [...pen.getImageData(x, y, 1, 1).data]
    return { width, height, first: colorAt(2, 2), last: colorAt(width - 3, height - 3) }
  })
}

/**
 * Gray means that the three channels nearly agree: 120, 121, 122 differ by 2 and pass, while pure
 * red differs by 255. Black and white pass too, and the alpha value is ignored.
 */
const isGray = ([red = 0, green = 0, blue = 0]: number[]) => Math.max(red, green, blue) - Math.min(red, green, blue) < 4

test('whose model sees nothing is told so, and changes photos on the device and by hand, upright and without a model', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await attach(page, photo)
  const sides = ({ naturalWidth, naturalHeight }: HTMLImageElement) => [naturalWidth, naturalHeight]
  await expect.poll(() => page.locator('#filePreview').getByRole('img').evaluate(sides)).toEqual([400, 300])
  models.reply('It says that the top is blue.')
  await ask(page, 'What does it say?')
  await answer(page, /It says that the top is blue\..*can’t look at pictures: it has only read the text/s)
  const heard = await models.heard(toAnswer('What does it say?'))
  // No picture goes to this model, but the words found in the photo stand in the question, so it
  // still has something to answer from.
  expect([picturesIn(heard).at(-1), heard.question]).toEqual([0, expect.stringContaining('TOP IS BLUE')])

  await ask(page, 'Make this photo black and white')
  const gray = await changed(page, 'in black and white')
  expect([gray.width, gray.height, isGray(gray.first), isGray(gray.last)]).toEqual([400, 300, true, true])
  await ask(page, 'Schneide es quadratisch zu')
  const square = await changed(page, 'Das Original ist unverändert')
  // The crop takes the shorter side, 300 of 400 by 300. The corner must still be gray, which shows
  // that the crop started from the changed photo and not from the first one.
  expect([square.width, isGray(square.first)]).toEqual([Math.min(gray.width, gray.height), true])
  expect(square.height).toBe(square.width)

  const transparent = await page.evaluate(() => {
    const surface = Object.assign(document.createElement('canvas'), { width: 2400, height: 400 })
    const pen = surface.getContext('2d')!
    pen.fillStyle = '#f00'
    pen.fillRect(0, 0, 1200, 400)
    return surface.toDataURL().split(',')[1]!
  })
  await attach(page, { name: 'logo.png', mimeType: 'image/png', buffer: Buffer.from(transparent, 'base64') })
  await ask(page, 'Rotate it to the left')
  // The drawing is red on its left half and transparent on its right. Turned to the left, the
  // right edge becomes the top, so the first corner is transparent and the last one red, and 2400
  // by 400 becomes 400 by 2400.
  const turned = { width: 400, height: 2400, first: [0, 0, 0, 0], last: [255, 0, 0, 255] }
  expect(await changed(page, 'turned to the left')).toEqual(turned)
  await page.reload()
  // After the reload the picture has to come back with the same pixels, transparency included.
  await expect.poll(() => changed(page, 'turned to the left')).toEqual(turned)
  await ask(page, 'Rotate it to the right')
  expect(await changed(page, 'turned to the right')).toEqual({
    ...turned,
    width: 2400,
    height: 400,
    first: [255, 0, 0, 255],
    last: [0, 0, 0, 0],
  })

  await ask(page, 'Edit this photo')
  const editor = page.getByRole('dialog', { name: 'Edit photo' })
  await editor.getByLabel('Black & white').fill('100')
  await editor.getByRole('button', { name: 'Border' }).click()
  await editor.getByLabel('Blur').fill('4')
  await editor.getByRole('button', { name: 'Save' }).click()
  const { first, last } = await changed(page, 'Here is your edited photo.')
  // The border covers both corners, so even the one that was transparent before is now opaque
  // white.
  expect([first, last]).toEqual([
    [255, 255, 255, 255],
    [255, 255, 255, 255],
  ])
  await editor.waitFor({ state: 'detached' })
  // Of all the requests that were streamed there is just the one about the words in the photo;
  // none of the edits added another.
  expect(models.asked.filter(({ stream }) => stream)).toEqual([heard])
})
