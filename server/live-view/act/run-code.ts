import { Script } from 'node:vm'
import type { JSHandle, Page } from 'playwright-core'
import { messageOf, textOf } from '#rules/text'
import { inTime } from '../in-time'
import { Refusal } from '../refusal'
import { addressOf } from '../seen/snapshot'
import type { Tab } from '../tab'

/** In letters. */
const longestCode = 8000

/** Runs a piece of code in the page, as an expression or as the body of a function, and gives what it returns. */
export async function runCode(tab: Tab, text: string, input: string): Promise<string> {
  if (!text.trim() || text.length > longestCode)
    throw new Refusal('BAD_REQUEST', 'There is no code, or too much of it.')
  const isExpression = compiles(`(async () => (\n${text}\n))`)
  const body = isExpression ? `return (\n${text}\n)` : text
  const call = `(async (input) => {\n${body}\n})(${JSON.stringify(input.slice(0, 20_000))})`
  const script = `${call}.then((value) => typeof value === 'string' ? value : JSON.stringify(value) ?? '')`
  leaveMark(tab.top())
  const result = await tab.during((page) =>
    page.evaluate(script).catch((error) => {
      throw new Refusal(
        'PAGE',
        `The code failed: ${
          messageOf(error)
            .replace(/^page\.evaluate: /, '')
            .split('\n')[0]
        }`,
      )
    }),
  )
  // It may lead on to another page.
  await tab.touch(async () => undefined)
  return textOf(result).slice(0, 100_000)
}

function compiles(code: string): boolean {
  try {
    return Boolean(new Script(code))
  } catch {
    return false
  }
}

/** For each page, something that lives as long as the document in which code was run. */
const marks = new WeakMap<Page, Promise<JSHandle>>()

/** Noted before the page has answered, since a sign-in may begin at once. */
function leaveMark(page: Page): void {
  const mark = page.evaluateHandle('document')
  mark.catch(() => undefined)
  marks.set(page, mark)
}

/**
 * Loads the page anew if code was run there, before a saved login is filled in: the code may still listen, and would hear each letter. It reaches as far as the
 * windows that the page has opened.
 */
export async function withoutForeignCode(tab: Tab): Promise<void> {
  for (let page: Page | null = tab.top(); page; page = await page.opener()) {
    if (!(await mayHoldCode(page))) continue
    if (page === tab.top()) await tab.go(addressOf(page))
    else await page.goto(page.url(), { waitUntil: 'commit' })
  }
}

async function mayHoldCode(page: Page): Promise<boolean> {
  const mark = marks.get(page)
  if (!mark) return false
  const asked = mark.then((document) => document.evaluate(() => false))
  const isGone = await inTime(
    asked.catch(() => true),
    2000,
  )
  // A page that doesn't answer may still have it.
  return isGone !== true
}
