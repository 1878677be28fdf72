import type { Page, Response } from 'playwright-core'
import { safely } from '#rules/text'
import type { Desk } from '../desks'
import { inTime } from '../in-time'
import { toldApart } from '../seen/apart'
import type { Traffic } from './traffic'

/**
 * A page tells what it puts into its cookies (`tell-kept.ts`), and may tell other words than it puts there, or nothing. So the browser itself is asked, as
 * soon as something was pressed. What an answer has set there its site has said itself.
 */
export async function lookIntoJar(
  { heard }: Pick<Traffic, 'heard'>,
  desk: Desk,
  url: string = desk.page.url(),
): Promise<void> {
  const { page, gate, pressedAt } = desk
  if (!/^https?:/.test(url)) return
  const known = jars.get(page)
  const jar = new Set<string>()
  // What a page sets gets there a moment later. Who reads it in that page comes after that.
  await Promise.all(page.frames().map((frame) => inTime(toldApart(frame, 'cookies'), patience.page)))
  const all = await inTime(page.context().cookies(url), patience.jar)
  // Whoever asks then lets nothing out.
  if (!all) throw new Error('The browser tells nothing of its cookies')
  for (const { name, value, httpOnly } of all) if (!httpOnly) jar.add(`${name}=${value}`)
  jars.set(page, new Set([...(known ?? []), ...jar]))
  const told = heard.cookiesFor(url)
  const isTold = (cookie: string) => told.includes(safely(() => decodeURIComponent(cookie), cookie).replace('=', ': '))
  const news = [...jar].filter((cookie) => known && !known.has(cookie) && !isTold(cookie))
  const set = news.length > 0 ? await setByAnswers(page) : []
  for (const cookie of news) {
    if (set.some((one) => one === cookie || one.startsWith(`${cookie};`))) continue
    heard.set(url, cookie, pressedAt > 0)
    gate.keep(cookie, true)
  }
}

/** Only these may have set a cookie since somebody has looked. */
export function noteAnswer(page: Page, response: Response): void {
  answers.set(page, [...(answers.get(page) ?? []), response].slice(-most))
}

/** In milliseconds. */
const patience = { page: 500, jar: 10_000, answer: 1000 }
const most = 60
const jars = new WeakMap<Page, ReadonlySet<string>>()
const answers = new WeakMap<Page, readonly Response[]>()

async function setByAnswers(page: Page): Promise<string[]> {
  const all = (answers.get(page) ?? []).map((one) =>
    inTime(one.headerValues('set-cookie'), patience.answer).catch(() => null),
  )
  return (await Promise.all(all)).flatMap((lines) => lines ?? [])
}
