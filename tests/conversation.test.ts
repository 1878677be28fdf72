/*
 * Opens chats written straight into saved state and drives them as a mouse, keyboard or touch user
 * would. The first test measures a chat holding many kinds of message, then lets the users of one
 * device take turns on chats of their own and compares the result after a reload. The second test
 * remakes answers and a document and sends a failed message again. Replies come from the scripted
 * model, so a rule for a question has to stand before the press that asks it. Rows are found by
 * chat name and place, which is why the saved chats and the locators must use the same names.
 */
import type { BrowserContextOptions, Locator, Page } from 'playwright-core'
import { expect } from 'vitest'
import type { Chat, Message } from '#core/records'
import { desktop, phone, test } from './support/app'
import type { ScriptedModels } from './support/model-server'
import { obstaclesInAnyLook } from './support/obstacles'
import { savedChat, startWith } from './support/saved-state'
import { ask } from './support/talk'

/**
 * The markup is percent-encoded because its quotes, spaces and angle brackets could otherwise
 * break the address. No request leaves the page for such a picture.
 */
const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="300" height="200" fill="teal"/></svg>')}`

/** One message of each kind that a chat can hold without a service behind it. */
function everyKind(): Chat {
  // The eight texts take places 0 to 7. They bring the awkward shapes: a table and code, one very
  // long word, right-to-left script, and 5,000 characters without a line break.
  const chat = savedChat('all', [
    'We have three days in Lisbon.',
    'Take the train to **Cascais** [1].\n\n| Sight | Wait |\n|---|---|\n| Tram 28 | 60 min |\n\n```ts\nplan()\n```',
    'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft',
    'مرحبا\n\n你好',
    'Book a table',
    'For whom?',
    'x '.repeat(2500),
    'Anything else?',
  ])
  // Entry n belongs to the text at place n, so both lists must keep the same order and length. The
  // empty entry holds place 6 for the long text; without it the last fields would land on the
  // wrong message.
  const more: Partial<Message>[] = [
    { files: [{ name: 'hotel.jpg', dataUrl: picture }, { name: 'tickets.pdf' }] },
    {
      runId83: 'r',
      startedAt83: 0,
      finishedAt83: 9000,
      steps: ['✓ Read 2 pages'],
      pagesRead: 2,
      sources: [{ url: 'https://trains.example' }],
      thinking129: 'Two children.',
    },
    { sendState20: 'failed', replyTo: 'all-1', reactions105: { counts: { heart: 1, '🎉': 2 }, mine: ['heart'] } },
    { translation20: { text: 'Hello', lang: 'en' }, truncated: true },
    {
      variants58: [
        { content: 'Book', files: [], tail: [], buildJob: null },
        { content: 'Book a table', files: [], tail: [], buildJob: null },
      ],
      variantIdx58: 1,
    },
    {
      confirm74: {
        id: 'a',
        text: '',
        buttons: [{ id: 'yes', label: 'Book it' }],
        editable: [{ id: 'name', label: 'Name' }],
      },
      vaultKeyCard87: { ref: 'r', error: 'The key could not be saved — check the key and try again.' },
      codeWait74: {},
    },
    {},
    {
      imageUrls95: [{ url: picture, caption: 'The bay' }, { url: picture }],
      terminal: [{ cmd: 'ls', out: 'a b' }],
      letter104: { title: 'To Ann', body: 'Dear Ann' },
      suggestions: ['Make a packing list'],
      answerVersions71: ['a', 'b'],
      widget104: {
        ...{ id: 'w', kind: 'list', title: 'To pack', fallback: 'To pack', createdAt: 0 },
        items: [{ id: 'a', text: 'Towels', at: '', done: false }],
      },
    },
  ]
  // Fields are laid over the message that is already there, so its text stays. An entry too many
  // would find no message at its place, and Object.assign would throw.
  for (const [place, fields] of more.entries()) Object.assign(chat.messages[place]!, fields)
  return chat
}

/**
 * The place is part of the id and not a position on the screen. After place 2 is deleted, the row
 * at place 3 is still found as 3.
 */
const row = (page: Page, chat: string, place: number): Locator => page.locator(`[data-msg-id74="${chat}-${place}"]`)

/** Somebody who uses the app in their own way. */
interface User {
  device: BrowserContextOptions
  /**
   * Works a control in this user's own way, so that one and the same course of steps serves mouse,
   * keys and finger.
   */
  use(control: Locator): Promise<void>
  open(page: Page, chat: string): Promise<void>
}

const atDesk = {
  device: desktop,
  // The entry of a chat in the panel may hold more than one button; the first one is taken to open
  // it.
  open: (page: Page, chat: string) =>
    page.locator(`#chatsPanelList175 [data-panel-chat175="${chat}"] button`).first().click(),
}
const byMouse: User = {
  ...atDesk,
  async use(control) {
    await control.hover()
    await control.click()
  },
}
const byKeys: User = {
  ...atDesk,
  // The pointer is never used here, so a control that answers to clicks alone would fail the test.
  async use(control) {
    await control.focus()
    await control.press('Enter')
  },
}
const byFinger: User = {
  device: phone,
  use: (control) => control.tap(),
  // On the phone the list of chats lies in a drawer, which has to be opened first. The exact match
  // keeps one title from matching a longer one that contains it.
  async open(page, chat) {
    await page.locator('#menuBtn').tap()
    await page.locator('#drawerChatsList176').getByText(`Chat ${chat}`, { exact: true }).tap()
  },
}

/** Votes on a message, words one anew, pages back, and deletes one. */
async function change(page: Page, models: ScriptedModels, chat: string, { device, use }: User): Promise<void> {
  // Place 0 is the first question and place 3 the last answer. Both locators are looked up anew at
  // each use, so they still work after the rows have been replaced and brought back.
  const [bird, last] = [row(page, chat, 0), row(page, chat, 3)]
  /** On a phone, only the newest message shows its buttons. For any other, a long press brings them. */
  const controlOf = async (message: Locator, name: string) => {
    // Compares the object itself, not its contents. A user whose device is a copy of `phone` would
    // be treated as one at a desk.
    if (device !== phone) return message.getByRole('button', { name })
    await message.locator('.text').dispatchEvent('contextmenu')
    return page.getByRole('menuitem', { name })
  }
  await use(last.getByRole('button', { name: 'Good' }))
  await last.getByRole('button', { name: 'Good', pressed: true }).waitFor()

  await use(last.getByRole('button', { name: 'More' }))
  await page.getByRole('menu', { name: 'More' }).waitFor()
  await page.keyboard.press('Escape')
  // Waits until the menu is gone, so that it can't lie over the next control or be mistaken for a
  // later menu.
  await page.getByRole('menu', { name: 'More' }).waitFor({ state: 'detached' })

  models.when(({ question }) => question.endsWith('Name a tree'), 'An oak is a fine tree.')
  await use(await controlOf(bird, 'Edit'))
  await bird.getByRole('textbox').fill('Name a tree')
  await use(bird.getByRole('button', { name: 'Send' }))
  await page.locator('.message.assistant:not(#typing) .text', { hasText: 'An oak' }).waitFor()
  // The reworded question starts a new branch. "And a fish" belonged to the old one, so of the two
  // questions only one may be left on the page.
  await expect.poll(() => page.locator('.message.user').count()).toBe(1)

  // Paging back must bring the whole former branch, not just the old wording. "Trout" at its end
  // shows that it did, and the row deleted next belongs to that branch.
  await use(bird.getByRole('button', { name: 'Previous version' }))
  await last.getByText('Trout').waitFor()
  // Only the question at place 2 goes, and its answer stays. That leaves "Name a bird", "Robin"
  // and "Trout", the list that is expected after the reload.
  await use(await controlOf(row(page, chat, 2), 'Delete'))
  await use(page.locator('#confirmOk132'))
  await row(page, chat, 2).waitFor({ state: 'detached' })
}

test.for([
  ['mouse and keys', [byMouse, byKeys]],
  ['finger', [byFinger]],
] as const)(
  'everybody can read every kind of message in any look, and votes on, rewords, pages and deletes them by %s',
  async ([, users], { newDevice, models }) => {
    // All users of one run share this page, so they must have the same device as the first. Mouse
    // and keys do, through `atDesk`.
    const page = await newDevice(users[0].device)
    // Each user gets a chat of their own, since `change` deletes a message and could not run twice
    // on the same one.
    const names = users.map((_, place) => `birds ${place}`)
    const birds = names.map((name) => savedChat(name, ['Name a bird', 'Robin', 'And a fish', 'Trout']))
    await startWith(page, [everyKind(), ...birds])
    await page.goto('/')
    await row(page, 'all', 7).getByText('Anything else?').waitFor()
    await page.locator('#splash').waitFor({ state: 'detached' })
    // Rows out of view are not laid out, so nothing could be said about them.
    await page.locator('.message').evaluateAll((rows: HTMLElement[]) => {
      for (const one of rows) one.style.setProperty('content-visibility', 'visible')
    })
    expect(await obstaclesInAnyLook(page)).toEqual([])
    const { scrollWidth, clientWidth } = await page
      .locator('#chatContainer')
      .evaluate(({ scrollWidth, clientWidth }) => ({ scrollWidth, clientWidth }))
    // Equal widths mean that nothing sticks out sideways, not even the long word or the table.
    expect(scrollWidth).toBe(clientWidth)

    const towels = page.getByRole('checkbox', { name: 'Towels' })
    await users[0].use(towels)
    // Both locators must match the same element, so this waits for the tick on "Towels" itself and
    // not for any other ticked box.
    await towels.and(page.locator('[aria-checked="true"]')).waitFor()

    for (const [place, user] of users.entries()) {
      await user.open(page, names[place]!)
      await change(page, models, names[place]!, user)
    }
    await page.reload()
    for (const [place, user] of users.entries()) {
      await user.open(page, names[place]!)
      await row(page, names[place]!, 0).waitFor()
      // The exact list shows that the deletion and the choice of the former version were both
      // saved.
      await expect
        .poll(() => page.locator('.message .text').allTextContents())
        .toEqual(['Name a bird', 'Robin', 'Trout'])
    }
    await users[0].open(page, 'all')
    // The tick was set before the reload, so finding it here shows that the widget's state is
    // saved with the chat.
    await expect.poll(() => towels.innerText()).toMatch(/^✓\s*Towels$/)
  },
)

test('an answer or a document is made anew in its place, and a failed message is sent again', async ({
  page,
  models,
}) => {
  const chat = savedChat('a', ['Name a bird', 'Robin', 'And a fish'])
  // The last message is a question without an answer, marked as one that never got through. This
  // is what brings up "Try again".
  chat.messages[2]!.sendState20 = 'failed'
  await startWith(page, [chat])
  await page.goto('/')
  models.when(({ question }) => question.endsWith('Name a bird'), 'A wren is a small bird.')
  await row(page, 'a', 1).hover()
  await row(page, 'a', 1).getByRole('button', { name: 'Regenerate' }).click()
  await row(page, 'a', 1).getByText('A wren').waitFor()
  // Back to "Robin" before going on: the list compared below expects the former answer, not the
  // one about the wren.
  await row(page, 'a', 1).getByRole('button', { name: 'Previous answer version' }).click()
  await row(page, 'a', 1).getByText('Robin').waitFor()
  models.when(({ question }) => question.endsWith('And a fish'), 'A trout likes cold water.')
  await page.getByText("Couldn't send.").getByRole('button', { name: 'Try again' }).click()
  await page.locator('.message.assistant:not(#typing) .text', { hasText: 'A trout' }).waitFor()
  // Four texts and no more: sending again must use the message that is there, not add a second
  // "And a fish".
  await expect
    .poll(() => page.locator('.message .text').allTextContents())
    .toEqual(['Name a bird', 'Robin', 'And a fish', 'A trout likes cold water.'])
  expect(await page.getByText("Couldn't send.").count()).toBe(0)

  // The former document stays a page back.
  models.reply('# Rain\n\nIt falls.', '# Snow\n\nIt lies.')
  await ask(page, 'Make a PDF about the weather')
  // `last()` is worked out at each use. It keeps pointing at the document's message, also after
  // the reload, as long as no later answer follows.
  const made = page.locator('.message.assistant').last()
  const card = made.locator('.file-card')
  await card.getByText('Rain.pdf').waitFor()
  await made.getByRole('button', { name: 'Regenerate' }).click()
  await card.getByText('Snow.pdf').waitFor()
  await page.reload()
  await card.getByText('Snow.pdf').waitFor()
  await made.getByRole('button', { name: 'Previous answer version' }).click()
  await card.getByText('Rain.pdf').waitFor()
  await card.getByRole('button', { name: 'Download' }).waitFor()
})
