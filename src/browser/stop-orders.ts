import { placeOf } from '#browser/errands'
import { browserSays } from '#browser/says'
import { getSession } from '#browser/sessions'
import { tasksAtWork } from '#browser/task/latest'
import type { BrowserTask } from '#chats/browser-cards'
import type { Chat, Message } from '#core/records'
import { tellingOf } from '#rules/language/languages'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { saysOnly, saysStop, stopsWithReason } from '#wishes/answers'
import { eachSayingOf } from '#wishes/patterns'
import { firstOf, is, type Mark, said as read, says } from '#wishes/said'

/** "What you're doing", of whoever is at work in the browser. */
const doing = new RegExp(eachSayingOf('whatYouDo'), 'giu')
/** Such a verb has its other half at the end. */
const inTwo = /^(\P{L}*(?:bitte )?)(?:brich|hör) (.+?) (?:ab|auf)(?=\P{L}*(?:bitte\P{L}*)?$)/iu

const named: readonly Mark[] = ['browser', 'window', 'page', 'task', 'site', 'all']
const ofTask: readonly Mark[] = [...named, 'quit', 'finish', 'little', 'onPage', 'sought']

/**
 * "Stop", "Cancel the browser task" and "Stop what you're doing there": the end of what is at work in the browser, whatever page
 * is in front. Who stops something else names it.
 */
export function stopsTask(said: string): boolean {
  // "Can you stop it?" is an order.
  const text = says(said, 'please') ? said.replace(/[?？]\s*$/, '') : said
  if (saysOnly(text, 'quit') || saysStop(text) || stopsWithReason(text)) return true
  const whole = text.replace(inTwo, '$1stopp $2').replace(/^(\P{L}*(?:please )?)quit(?=\s)/iu, '$1stop')
  const rest = whole.replace(doing, ' ')
  const first = firstOf(read(rest).pieces, 'and')
  const isNamed = rest !== whole || says(rest, ...named)
  return isNamed && is(first, 'quit', 'finish') && saysOnly(rest, ...ofTask)
}

/** Ends the chat's latest task, or those that are named, and says so. */
export async function stopTasks(text: string, chat: Chat): Promise<string> {
  const words = browserSays(tellingOf('', chat.messages))
  const running = tasksAtWork(chat.id)
  const there = taskOn(placeOf(text), running)
  const ended = there ? [there] : says(text, 'all') ? running : running.slice(0, 1)
  const { lvEndTask13 } = await import('#browser/run/end-task')
  for (const message of ended) lvEndTask13(message, 'stop')
  const hostsOf = (messages: readonly Message[]) => messages.map(({ lvTask }) => lvTask?.host ?? '').join(', ')
  const others = running.filter((message) => !ended.includes(message))
  const goesOn = others.length > 0 && words('goesOn', { host: hostsOf(others) })
  return [words('stopped', { host: hostsOf(ended) }), goesOn].filter(Boolean).join(' ')
}

/** The one of these tasks that is on a site: it has begun there, or is there by now. */
export function taskOn(address: string, running: readonly Message[]): Message | undefined {
  const site = siteOf(address)
  const isThere = ({ url, sessionId }: BrowserTask) =>
    [url, getSession(sessionId ?? '')?.url].some((place) => siteOf(place) === site)
  return site ? running.find(({ lvTask }) => lvTask && isThere(lvTask)) : undefined
}

const siteOf = (address = '') => lvHost102(lvNormUrl102(address)).replace(/^www\./, '')
