import type { Page } from 'playwright-core'
import { hostOf } from '#rules/pages/question-before-sending'
import { asHidden } from '#rules/pages/what-changed'
import type { PageSnapshot } from '#rules/wire/live-view-routes'
import { netOf } from '../hold/all-requests'
import { inTime } from '../in-time'
import { Refusal } from '../refusal'
import { drawnIn, takeDrawn } from '../seen/drawn-page'
import { addressOf, takeSnapshot } from '../seen/snapshot'
import type { Tab } from '../tab'

/** In milliseconds, for what stands in a window that hasn't come yet. */
const emptyMs = 500

/** Reads the page of a tab. If a question of the browser comes up meanwhile, that is read in its place. */
export async function readPage(tab: Tab): Promise<PageSnapshot> {
  const before = tab.read.get(tab.top())
  if (tab.isStuck() && before) {
    const page = tab.top()
    const url = addressOf(page)
    const text = netOf(page.context()).lastWordsOf(page)
    // Another page has come since, and is being left at once. Only its last words are known.
    const news = url === before.url ? {} : { url, text, headings: [], elements: [] }
    tab.read.set(page, { ...before, ...news })
    return { ...before, ...news }
  }
  // The first page of a new window is held. Such a window mostly doesn't answer at all.
  const isEmpty = tab.isStuck() && !(await inTime(tab.top().evaluate('true'), emptyMs))
  if (isEmpty) return (await takeSnapshot(tab.top(), 0)).snapshot
  for (let time = 0; time < 4; time += 1) {
    const found = await tab.during(async (page) => {
      const [{ snapshot: own, drawn }, behind] = await Promise.all([takeDrawn(page), lookBehind(tab, page)])
      const snapshot = { ...own, ...(behind.length > 0 && { behind }) }
      tab.shown.note(snapshot.url, drawn ?? snapshot.text.split('\n').map(asHidden).join('\n'))
      tab.read.set(page, snapshot)
      return snapshot
    })
    if (found) return found
  }
  throw new Refusal('PAGE', "The page doesn't come to rest.")
}

/** What the pages below a window say. One of them may say only now what is chosen by that window. */
export async function lookBehind({ shown }: Tab, window: Page): Promise<NonNullable<PageSnapshot['behind']>> {
  const behind: { host: string; text: string }[] = []
  for (let page = await window.opener(); page; page = await page.opener()) {
    const [words, seen] = await Promise.all([drawnIn(page), inTime(takeSnapshot(page, behindMs), 2 * behindMs)])
    if (words !== null) shown.note(addressOf(page), words)
    if (seen?.snapshot.text) behind.push({ host: hostOf(seen.snapshot.url), text: seen.snapshot.text })
  }
  return behind
}
/** A page that its window holds up doesn't answer. */
const behindMs = 1000
