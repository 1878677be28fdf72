/*
 * Measures how fast the Library opens, and how fast its search follows the typing, with 2,000
 * entries in it. Both measurements begin with `start`, which saves 1,000 apps, notes and ideas
 * before the page loads and puts in 1,000 files afterwards. The timed loops run inside the page,
 * so the way between test and browser is not counted. Each returns a middle value, so that one
 * slow round does not decide.
 */
import type { Page } from 'playwright-core'
import type { State } from '#core/state'
import { measure } from './support/measure'
import { savedChat, startWith } from './support/saved-state'
import { putFiles } from './support/stored-files'

/**
 * Fifteen words, used in turn with the place behind them: place 6 is "violin 6", place 21 is
 * "violin 21". If a word is added or taken away, the 15 below has to change too.
 */
const things = 'dog cat house bike garden sister violin coffee river school piano train forest island winter'.split(' ')
const many = <T>(count: number, make: (place: number, name: string) => T) =>
  Array.from({ length: count }, (_, place) => make(place, `${things[place % 15]} ${place}`))

/**
 * 300 apps, 500 notes and 200 ideas make the first thousand. The entries carry just some of the
 * fields, hence the cast.
 */
const kept = {
  jobShelf20: many(300, (place, name) => ({ id: `j${place}`, name: `App of the ${name}`, at: place, files: [] })),
  notes74: many(500, (place, name) => ({
    id: `n${place}`,
    title: name,
    text: `What I know of the ${name}`,
    at: place,
  })),
  ideas105: { list: many(200, (at, title) => ({ id: `i${at}`, title, body: 'A shop', createdAt: at, status: 'new' })) },
} as unknown as Partial<State>

/** 2,000 entries of all kinds, half of them files. */
async function start(page: Page): Promise<void> {
  await startWith(page, [savedChat('a', ['Hello', 'Hi'])], kept)
  await page.goto('/')
  // By then the page has looked for files that belong to nothing, as these do.
  await page.waitForTimeout(3000)
  await putFiles(
    page,
    many(1000, (ts, name) => ({ id: `att_${ts}`, name: `${name}.pdf`, type: 'application/pdf', ts, text: name })),
  )
  await page.waitForTimeout(2000)
}

const library = '#settings-library105.open'

measure(
  'The Library with 2,000 entries, from the press until all are there',
  { limit: 100, unit: 'ms' },
  async ({ page }) => {
    await start(page)
    return page.evaluate(async (library) => {
      // Of five times the first is dropped and the second smallest of the other four is returned:
      // 90, 40, 60, 42, 50 gives 42.
      const times: number[] = []
      for (let round = 0; round < 5; round++) {
        const begun = performance.now()
        document.querySelector<HTMLElement>('[data-rail173="library"]')!.click()
        const isThere = () => document.querySelector(`${library} .library-bar`)?.textContent?.includes('2,000')
        times.push((await window.painted(isThere)) - begun)
        document.querySelector<HTMLElement>(`${library} [data-screen-back]`)!.click()
        await new Promise((rest) => setTimeout(rest, 500))
      }
      // The first time its file comes over the network.
      return times.slice(1).sort((one, other) => one - other)[1]!
    }, library)
  },
)

measure('A letter of a search through 2,000 entries', { limit: 50, unit: 'ms' }, async ({ page }) => {
  await start(page)
  await page.locator('[data-rail173="library"]').click()
  return page.locator('#librarySearch105').evaluate(async (field: HTMLInputElement) => {
    const times: number[] = []
    // With its full stop the last text fits one name alone, "violin 6.pdf", while "violin 6" also
    // begins "violin 66.pdf".
    for (const text of ['v', 'vi', 'vio', 'viol', 'violi', 'violin', 'violin 6', 'violin 6.']) {
      const begun = performance.now()
      field.value = text
      // Setting `value` from a script fires no event, so the page has to be told of the change.
      field.dispatchEvent(new Event('input', { bubbles: true }))
      times.push((await window.painted()) - begun)
      await new Promise((rest) => setTimeout(rest, 100))
    }
    // The fifth smallest of eight times, the upper of the two in the middle.
    return times.sort((one, other) => one - other)[4]!
  })
})
