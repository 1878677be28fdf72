/*
 * Opens pictures, an archive, a PDF and the sources of an answer, and checks that each viewer
 * shows its content and closes again. One walk, `lookAtAll`, takes the way of pressing a control
 * as a parameter, so mouse, keyboard and touch go through the same steps. `useFingers` adds the
 * gestures that only touch has, built on `drag`. Both put away whatever they open, which lets them
 * run one after the other on the same page. The last test also carries a chat from one device to
 * another by two kinds of link.
 */
import { zipSync } from 'fflate'
import type { Locator, Page } from 'playwright-core'
import { expect } from 'vitest'
import type { Chat } from '#core/records'
import { phone, test } from './support/app'
import { obstaclesInAnyLook } from './support/obstacles'
import { passes } from './support/passes'
import { pdfWith } from './support/pdf'
import { savedChat, startWith } from './support/saved-state'

/**
 * The text is percent-encoded because a raw `#` in it would end the data address. The size of 600
 * by 400 gives the picture a fixed shape.
 */
const picture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="600" height="400"><rect width="600" height="400" fill="${colour}"/></svg>`)}`
const address = (type: string, bytes: Uint8Array | string) =>
  `data:${type};base64,${Buffer.from(bytes).toString('base64')}`

/** Pictures that were sent, and an answer with an archive and one with a PDF. */
function withFiles(): Chat {
  // Files are hung on messages by their place: pictures on the first, archive and source on the
  // second, PDF on the fourth. The `[1]` in the second text belongs to the source with `n: 1`.
  const chat = savedChat('a', ['Where to?', 'To **Cascais** [1].', 'And the papers?', 'Here they are.'])
  const notes = { 'notes/plan.txt': Buffer.from('Day one: the castle'), 'map.svg': Buffer.from('<svg/>') }
  Object.assign(chat.messages[0]!, {
    files: ['teal', 'coral', 'navy'].map((colour) => ({ name: `${colour}.svg`, dataUrl: picture(colour) })),
  })
  Object.assign(chat.messages[1]!, {
    pagesRead: 1,
    sources: [{ n: 1, url: 'https://trains.example', title: 'Trains to Cascais' }],
    zipBlobUrl: address('application/zip', zipSync(notes)),
    zipName: 'papers.zip',
  })
  Object.assign(chat.messages[3]!, {
    pdfBlobUrl: address('application/pdf', pdfWith(['One', 'Two', 'Three'])),
    pdfName: 'tickets.pdf',
  })
  return chat
}

/**
 * Returns a poll that has not been judged yet. The caller has to add the matcher and await it, or
 * nothing is checked.
 */
const isFocused = (control: Locator) => expect.poll(() => control.evaluate((one) => one === document.activeElement))

/** Looks at a picture, into an archive, at a PDF and at the sources of an answer. */
async function lookAtAll(page: Page, use: (control: Locator) => Promise<void>): Promise<void> {
  const viewer = page.getByRole('dialog', { name: 'Picture' })
  const sent = page.getByTitle('coral.svg')
  // Coral is the second of three pictures, hence "2 / 3". The next one is navy, and the left arrow
  // leads back to coral before it is enlarged.
  await use(sent)
  await viewer.getByText('2 / 3').waitFor()
  await use(viewer.getByRole('button', { name: 'Next picture' }))
  await viewer.getByRole('img', { name: 'navy.svg' }).waitFor()
  await page.keyboard.press('ArrowLeft')
  await use(viewer.getByRole('button', { name: 'Enlarge' }))
  await viewer.getByRole('button', { name: 'Enlarge', pressed: true }).waitFor()
  await page.keyboard.press('Escape')
  await viewer.waitFor({ state: 'hidden' })
  // Closing has to give the focus back to the control that opened the viewer, or somebody who
  // works by keys would lose their place.
  await isFocused(sent).toBe(true)

  const sheet = page.locator('#fileSheet')
  const card = page.locator('.file-card-main', { hasText: 'papers.zip' })
  await use(card)
  await use(sheet.getByRole('button', { name: 'notes/plan.txt' }))
  await sheet.getByText('Day one: the castle').waitFor()
  await use(sheet.getByRole('button', { name: 'File actions' }))
  // Both waits start before the press. The download event and the words "Saved ✓" could otherwise
  // come and go before anybody listens.
  const download = page.waitForEvent('download')
  const isToldSaved = passes(page, '[role="menuitem"]', 'Saved ✓')
  await use(page.getByRole('menuitem', { name: 'Download' }))
  expect((await download).suggestedFilename()).toBe('plan.txt')
  await isToldSaved
  // Two presses lead from the open menu back to the list in the archive, with the focus on the
  // entry that was opened. Only the third closes the sheet.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await isFocused(sheet.getByRole('button', { name: 'notes/plan.txt' })).toBe(true)
  await page.keyboard.press('Escape')
  await sheet.waitFor({ state: 'hidden' })
  await isFocused(card).toBe(true)

  await use(page.locator('.file-card-main', { hasText: 'tickets.pdf' }))
  await sheet.getByText('PDF preview (3 pages)').waitFor()
  await expect.poll(() => sheet.getByRole('img', { name: /^PDF page/ }).count()).toBe(3)
  await use(sheet.getByRole('button', { name: 'Close' }))

  const citation = page.locator('.citation')
  await use(citation)
  await page.getByRole('dialog', { name: 'Web Results' }).getByRole('link', { name: 'Trains to Cascais' }).waitFor()
  await page.keyboard.press('Escape')
  await isFocused(citation).toBe(true)
}

test('pictures, files and sources are looked at by mouse and by keys, and everybody can use what opens in any look', async ({
  page,
}) => {
  await startWith(page, [withFiles()])
  await page.goto('/')
  await lookAtAll(page, (control) => control.click())
  // The same walk again works only because the first one has closed all that it opened.
  await lookAtAll(page, async (control) => {
    await control.focus()
    await control.press('Enter')
  })
  for (const opener of ['[data-open-sent]', '.file-card-main', '.citation']) {
    await page.locator(opener).first().click()
    const opened = page.getByRole('dialog')
    await opened.waitFor()
    // The opener is passed as the message, so that a failure tells which of the three dialogs has
    // the obstacle.
    expect(await obstaclesInAnyLook(page), opener).toEqual([])
    await page.keyboard.press('Escape')
    await opened.waitFor({ state: 'hidden' })
  }
})

/** Moves fingers over the screen, each from its first point to its last. */
async function drag(page: Page, ...fingers: [from: [number, number], to: [number, number]][]): Promise<void> {
  // Playwright's own touchscreen can only tap, so moving fingers are sent through the DevTools
  // protocol, which needs a Chromium browser.
  const device = await page.context().newCDPSession(page)
  const steps = 6
  // Gives the points of all fingers after a number of steps, in a straight line. From [300, 420]
  // to [100, 430], step 3 of 6 gives x = 300 - 200 × 3 / 6 = 200 and y = 425. The index as `id`
  // keeps the fingers apart from one event to the next.
  const at = (step: number) =>
    fingers.map(([from, to], id) => ({
      id,
      x: from[0] + ((to[0] - from[0]) * step) / steps,
      y: from[1] + ((to[1] - from[1]) * step) / steps,
    }))
  await device.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(0) })
  for (let step = 1; step <= steps; step += 1) {
    await device.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(step) })
  }
  // Fingers that are still on the move throw the page, and the next tap only catches it.
  await page.waitForTimeout(100)
  // The empty list lifts all fingers at once.
  await device.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/** Fingers enlarge a picture, go on to the next one, scroll a file, and put both away. */
async function useFingers(page: Page): Promise<void> {
  const viewer = page.getByRole('dialog', { name: 'Picture' })
  const shown = viewer.getByRole('img')
  const width = async () => Math.round((await shown.boundingBox())!.width)
  await page.getByTitle('teal.svg').tap()
  await expect.poll(width).toBe(390)
  // A stroke to the left leads to the next picture, even when it slants by 10 pixels.
  await drag(page, [
    [300, 420],
    [100, 430],
  ])
  await viewer.getByText('2 / 3').waitFor()
  // The fingers start 100 pixels apart and end 300 apart, which enlarges three times: 390 × 3 =
  // 1170.
  await drag(
    page,
    [
      [150, 420],
      [50, 420],
    ],
    [
      [250, 420],
      [350, 420],
    ],
  )
  await expect.poll(width).toBe(1170)
  // On an enlarged picture this stroke must not close the viewer. After the tap has brought the
  // width back to 390, the very same stroke does.
  await drag(page, [
    [200, 300],
    [200, 600],
  ])
  await expect.poll(() => viewer.isVisible()).toBe(true)
  await shown.tap()
  await expect.poll(width).toBe(390)
  await drag(page, [
    [200, 300],
    [200, 600],
  ])
  await viewer.waitFor({ state: 'hidden' })

  const sheet = page.locator('#fileSheet')
  await page.locator('.file-card-main', { hasText: 'tickets.pdf' }).tap()
  await sheet.getByText('PDF preview').waitFor()
  const body = page.locator('#fileSheetBody')
  await drag(page, [
    [200, 700],
    [200, 300],
  ])
  await expect.poll(() => body.evaluate((one) => one.scrollTop)).toBeGreaterThan(100)
  // The file is scrolled down by now, so a stroke downwards belongs to the file and the sheet has
  // to stay.
  await drag(page, [
    [200, 300],
    [200, 500],
  ])
  await expect.poll(() => sheet.isVisible()).toBe(true)
  // Only from the top of the file can a stroke pull the sheet away. There, 80 pixels are too few
  // and 300 are enough.
  await body.evaluate((one) => one.scrollTo(0, 0))
  await drag(page, [
    [200, 300],
    [200, 380],
  ])
  await expect.poll(() => sheet.isVisible()).toBe(true)
  await drag(page, [
    [200, 300],
    [200, 600],
  ])
  await sheet.waitFor({ state: 'hidden' })
}

test('a friend opens the link to a chat and the one that carries it, and looks at files and pictures with their fingers', async ({
  page: sharing,
  newDevice,
}) => {
  await startWith(sharing, [savedChat('b', ['Name a train', 'The Orient Express'], { title: 'Trains' })])
  await sharing.goto('/')
  // Copies a link in the given way and returns it. The clipboard is read by pasting into the
  // message box, which is emptied first, because the pattern takes the first address it finds and
  // would return the link of the call before.
  const share = async (way: string) => {
    await sharing.locator('.message.assistant').getByRole('button', { name: 'More' }).click()
    await sharing.getByRole('menuitem', { name: 'Share', exact: true }).click()
    await sharing.getByRole('dialog', { name: 'Share this chat' }).getByRole('button', { name: way }).click()
    await sharing.getByText('Link copied').waitFor()
    const composer = sharing.getByRole('textbox', { name: 'Message' })
    await composer.fill('')
    await composer.press('ControlOrMeta+v')
    // The notice has to be gone before the next call, which would otherwise take the old one for
    // its own.
    await sharing.getByText('Link copied').waitFor({ state: 'detached' })
    return /http\S+/.exec(await composer.inputValue())![0]
  }
  const page = await newDevice(phone)
  await startWith(page, [withFiles()])
  await page.goto(await share('Copy link — saved 90 days'))
  await page.getByRole('heading', { name: 'Trains' }).waitFor()
  await page.getByText('The Orient Express').waitFor()
  await page.goto(await share('Copy link — nothing uploaded'))
  await page.locator('.message.assistant', { hasText: 'The Orient Express' }).waitFor()
  await page.getByText('Someone shared this chat with you. It arrived inside the link itself').waitFor()
  expect(page.url()).not.toContain('#')

  await page.locator('#menuBtn').tap()
  // The shared chat is on the screen now. The files are in the chat this device had from the
  // start, so that one is opened from the drawer.
  await page.locator('#drawerChatsList176').getByText('Chat a', { exact: true }).tap()
  await lookAtAll(page, (control) => control.tap())
  await useFingers(page)
})
