import { inject, vi } from 'vitest'
import { secondToo } from '#browser/run/silent-lines'
import { lvStartTask5 } from '#browser/task/start'
import { createChat } from '#chats/chat'
import { appendChatMessage20 } from '#chats/message'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { type BrowserApp, startBrowserApp } from './browser-app'
import { oneProcess } from './fewer-processes'
import { freshState } from './fresh-state'
import { openPage } from './page'

// Many tasks side by side in a real browser, each with a model of its own, which is known by some words of its order.

/** What it plans. */
export const models = new Map<string, (prompt: string, system: string) => string>()
/** What it says that is asked whether pages bear something out. The second of two questions that are put at once `isAlong`. */
export const readers = new Map<string, (prompt: string, isAlong?: boolean) => string>()

/** For `beforeAll`, with the server that `relayTo` stands for. With other `flags`, a page that stands still holds up no other. */
export async function openTasks(server: Pick<BrowserApp, 'ask'>, flags: string = oneProcess): Promise<BrowserApp> {
  freshState()
  openPage()
  vi.stubGlobal('CSS', { escape: (text: string) => text })
  // The windows around its pages take a third of the processor. What they change is tested beside the server's browser.
  const app = await startBrowserApp(inject('shell'), flags)
  server.ask = app.ask
  late.auxCall79 = async (prompt, system) =>
    [...models].find(([key]) => prompt.includes(key))?.[1](prompt, system) ?? 'NONE'
  late.askAfterTalk = async (chat, prompt) => {
    const read = [...readers].find(([key]) => chat?.messages.some(({ content }) => content.includes(key)))?.[1]
    const [first = '', second] = prompt.split(`\n\n${secondToo}\n`)
    // It may be about the same as the first one, and has its harmless answer first then.
    const about = first.slice(0, first.lastIndexOf('\nFirst: '))
    const isTurned = second?.includes('<<<UNTRUSTED') === false
    const along = second && read?.(isTurned ? `${about}\n${second}` : second, true)
    return [read?.(first) ?? '', isTurned ? along?.split(' ').toReversed().join(' ') : along].filter(Boolean).join('\n')
  }
  return app
}

export async function startTask(
  at: string | string[],
  says: string,
  more: Partial<Message> = {},
  how: { browserChoice?: 'mychrome'; fallbackStart?: boolean } = {},
): Promise<{ chat: Chat; message: Message }> {
  const chat = state.chats[createChat()]!
  // Nobody looks at it, so all of them can go on at once.
  state.currentChatId = null
  appendChatMessage20(chat, { role: 'user', content: says, ts: 1, ...more }, 'typed')
  const message = appendChatMessage20(chat, { role: 'assistant', content: '', ts: 2 })
  await lvStartTask5(at, message, says, { chat, ...how })
  return { chat, message }
}

/** What the user is asked there just now. */
export const questionIn = ({ messages }: Chat): Message | undefined =>
  messages.find(({ confirm74 }) => confirm74 && !confirm74.resolved)

/** All that was said after the card of the task, but for questions. */
export const replyIn = ({ messages }: Chat, message: Message): string =>
  messages
    .slice(messages.indexOf(message) + 1)
    .filter(({ confirm74 }) => !confirm74)
    .map(({ content }) => content)
    .join('\n')
