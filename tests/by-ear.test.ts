/*
 * Drives the app with scripted model replies and checks what its live regions announce, where the
 * focus lands after a key press, and how chosen rows are outlined under forced colours. `listen`
 * has to run before the first `goto`, since it installs an init script that gathers announcements
 * in `window.heard`; the function it returns reads that list whenever a poll asks. `focus` turns
 * the focused element into words, so a poll can compare it with a button's name. The init script
 * runs anew on each load, so a reload also empties the list.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask } from './support/talk'

/** Writes down what a screen reader says by itself. */
async function listen(page: Page): Promise<() => Promise<string[]>> {
  await page.addInitScript(() => {
    const heard: string[] = []
    Object.assign(window, { heard })
    const attach = Element.prototype.attachShadow
    // An observer on the document doesn't see into shadow roots, so each root gets one of its own
    // at the moment it is attached. A live region outside a shadow root is not written down.
    Element.prototype.attachShadow = function (options) {
      const root = attach.call(this, options)
      const note = (changes: MutationRecord[]) => {
        for (const { addedNodes, target } of changes) {
          // The target of a childList change is the parent, so a node counts when it is put
          // directly into the live region. What is added deeper inside is passed over.
          if (!(target instanceof Element && target.matches('[aria-live]'))) continue
          // The language goes in front, so an answer marked with the wrong one fails as well: a
          // child with lang "de" is written down as "de: Weil die Luft…".
          for (const one of addedNodes) heard.push(`${(one as HTMLElement).lang}: ${one.textContent}`)
        }
      }
      // Observing starts before the root is handed back, so what the component first puts in is
      // noticed too.
      new MutationObserver(note).observe(root, { childList: true, subtree: true })
      return root
    }
  })
  // On a busy machine it's also told that an answer is on its way.
  return () =>
    page.evaluate(() =>
      (window as unknown as { heard: string[] }).heard.filter(
        (line) => !/is writing a reply|schreibt eine Antwort/.test(line),
      ),
    )
}

const focus = (page: Page) =>
  page.evaluate(() => {
    const { activeElement: one } = document
    // With `||` an empty label or text falls through to the next choice. Where nothing has the
    // focus, the body is active.
    return one?.getAttribute('aria-label') || one?.textContent?.trim() || one?.tagName
  })

/** Buttons that change with their press, or rest while they work. */
const changing = [
  ['devices163', 'Show pairing code', 'Hide pairing code'],
  ['settings-browser', 'Check connection', 'Check connection'],
] as const

test('answers and questions are heard once, the keys go on where they were, also in Settings, and in the colours of the system what is chosen is seen', async ({
  page,
  models,
  expectError,
}) => {
  const heard = await listen(page)
  models.reply('Weil die Luft das **blaue** Licht streut.\n\n```js\nlet sky\n```')
  await startWith(page, [savedChat('a', ['Hi', 'Hello']), savedChat('b', ['Hi', 'Hello'])])
  await page.goto('/')
  await page.locator('#chatsPanelNew175').click()
  await ask(page, 'Warum ist der Himmel blau?')
  await expect.poll(heard).toEqual(['de: Weil die Luft das blaue Licht streut. let sky'])
  await ask(page, 'Remind me tomorrow at 6 to call Ann')
  await answer(page, 'I will remind you')
  await ask(page, 'Delete all my reminders')
  // Earlier announcements are still in the list, so the last one is compared. The question is
  // heard together with its two buttons.
  await expect
    .poll(async () => (await heard()).at(-1))
    .toBe('en: Remove your only reminder: "Call Ann"? Yes, remove. Keep it.')
  await page.getByRole('button', { name: 'Yes, remove' }).press('Enter')
  await answer(page, 'Removed “Call Ann”.')
  // Were the focus lost along with the pressed button, the browser would fall back to the body,
  // and "Copy" would not be found.
  await expect.poll(() => focus(page)).toBe('Copy')
  // One for each of the four replies so far; one that is heard twice would make it five.
  await expect.poll(heard).toHaveLength(4)

  // What is there already is read at leisure.
  await page.reload()
  await answer(page, 'Removed “Call Ann”.')
  await page.locator('.message.assistant').first().getByRole('button', { name: 'Copy', exact: true }).press('Enter')
  // The list began empty with the reload, so this single entry also shows that the saved messages
  // were not announced again.
  await expect.poll(heard).toEqual(['en: Copied.'])
  await expect.poll(() => focus(page)).toBe('Copy')

  // No other device is there yet.
  expectError(/404/)
  await page.locator('[data-rail173="settings"]').press('Enter')
  for (const [panel, name, after] of changing) {
    await page.locator(`.sd-row76[data-p="${panel}"]`).press('Enter')
    await page.locator('.sd-content76').getByRole('button', { name }).press('Enter')
    // The focus is asked and not the locator: once pressed, the button found as "Show pairing
    // code" is called "Hide pairing code".
    await expect.poll(() => focus(page)).toContain(after)
  }
  await page.keyboard.press('Escape')

  // Forced colours replace the page's backgrounds with those of the system, so a choice shown by
  // its background alone would no longer stand out.
  await page.emulateMedia({ forcedColors: 'active' })
  /** How many show something else than they are. */
  const wronglyFramed = (rows: string, mark: string) =>
    page
      .locator(rows)
      .evaluateAll(
        (all, mark) =>
          all.filter((one) => one.matches(mark) !== (getComputedStyle(one).outlineStyle === 'solid')).length,
        mark,
      )
  await expect.poll(() => wronglyFramed('#chatsPanelList175 .cp-title175', '[aria-current]')).toBe(0)
  await page.keyboard.press('Control+k')
  await page.keyboard.press('ArrowDown')
  // Without any rows `wronglyFramed` gives 0 too, so the chosen option has to be there first.
  await page.locator('#palette103 [aria-selected="true"]').waitFor()
  await expect.poll(() => wronglyFramed('#palette103 [role="option"]', '[aria-selected="true"]')).toBe(0)
  await page.keyboard.press('Escape')
  await page.locator('[data-rail173="settings"]').click()
  await page.locator('.sd-row76[aria-current]').waitFor()
  await expect.poll(() => wronglyFramed('.sd-row76', '[aria-current]')).toBe(0)
})
