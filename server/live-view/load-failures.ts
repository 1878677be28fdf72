import { setTimeout as rest } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { hostOf } from '#rules/pages/question-before-sending'
import { Refusal } from './refusal'

/** Null where nothing has gone wrong: a file was sent in place of a page, or the page has led on by itself. */
export function troubleOf(error: unknown, url: string): Refusal | null {
  const text = String(error)
  const host = hostOf(url)
  const page = (sentence: string) => new Refusal('PAGE', sentence)
  if (/ERR_ABORTED|Download is starting|interrupted by another navigation to "https?:/.test(text)) return null
  if (/ERR_SSL/.test(text)) return page(`${host} has no secure connection.`)
  if (/ERR_CERT/.test(text)) return page(`${host} can't prove that it is ${host}, so its page stays closed.`)
  if (/Timeout|TIMED_OUT/i.test(text)) return new Refusal('SLOW', `${host} takes too long to answer.`)
  if (/UNSAFE_PORT/.test(text)) return page('No pages are opened at this port.')
  if (/TOO_MANY_REDIRECTS/.test(text)) return page(`${host} sends its visitors round in circles.`)
  return page(`${host} doesn't answer.`)
}

/** Chromium puts up its page about a failure only after it has told of it. */
export async function leaveFailure(page: Page): Promise<void> {
  const isThere = () => page.url().startsWith('chrome-error:')
  for (let waited = 0; !isThere() && waited < 3000; waited += 25) await rest(25)
  // Right after it has come, the browser may still be busy with changing pages and refuse.
  for (let tries = 0; isThere() && tries < 5; tries += 1) {
    await page.goBack({ waitUntil: 'domcontentloaded', timeout: 5000 }).catch(() => rest(100))
  }
}
