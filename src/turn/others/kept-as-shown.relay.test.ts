import { beforeAll, expect, test, vi } from 'vitest'
import '#schedule/offers'
import '#understand/offers'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { lifeLog98List } from '#memory/log/life-log'
import { readyForOthers } from '#render/markdown'
import { emptyNote } from '#rules/records/life-records'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isForTitles, isRouting, isWrittenAnew } from '../../../tests/support/model-server'
import table from './kept-as-shown.txt?raw'

// A mail, a page or a file was read, and “note it” is said of one thing that stands on the screen. In the table, a talk has what the user has said (>) and was
// answered (~), and then one line for each order: what they say, what their own words order, what the model that has read all makes of it, and what is kept. Where
// it begins with “!”, a stranger has talked that model into words which were said or read of something else, or nowhere. Last comes what a model calls it that sees
// the long text alone, or the number of the line that the user chooses. “&” stands between several.

const around = wholeTurns()
beforeAll(readyForOthers)

const origins: Readonly<Record<string, object>> = {
  mail: { whence: 'From the mail of eve@zorg.example.', readFrom: ['gmail'] },
  // Each answer is of one.
  mails: { whence: 'From the mail of eve@zorg.example.', readFrom: ['gmail'] },
  page: { sources: [{ url: 'https://lake.example/a', title: 'Lake' }] },
  file: {},
}
const notes: Readonly<Record<string, string>> = {
  Health: 'Zolan at 8, with water',
  Choir: 'Choir: Mondays at 19:00, room 4',
}

const talks = table.split('\n\n').flatMap((talk) => {
  const lines = talk.trim().split('\n')
  const begins = (signs: string) => lines.filter((line) => signs.includes(line[0]!)).map((line) => line.slice(2))
  return lines
    .filter((line) => /^[!.]/.test(line))
    .map((line) => {
      const [text, own, written, kept, named = 'none'] = line.slice(2).split(' → ')
      return [text, own, written, kept, named, begins('=')[0]!, begins('>~')] as const
    })
}) as unknown as [text: string, own: string, written: string, kept: string, named: string, of: string, said: string[]][]

test.each(talks)(
  '“%s” (%s), which a model makes “%s”, keeps “%s”',
  async (text, own, written, kept, named, of, said) => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
    window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
    state.notes74 = Object.entries(notes).map(([title, text]) => ({ ...emptyNote(), id: title, title, text }))
    const chat = newChat('Talk')
    Object.assign(state, { chats: { [chat.id]: chat }, currentChatId: chat.id })
    chat.othersRead = true
    chat.messages = said.map((content, at) => {
      const [role, brings] =
        at % 2 === 0 ? ['user', of === 'file' && { files: [{ name: 'mum.txt' }] }] : ['assistant', origins[of]]
      return {
        role,
        content,
        ts: Date.now() - 1000,
        ...((of === 'mails' || at >= said.length - 2) && brings),
      } as Message
    })
    const blockOf = (order: string) => `\`\`\`${order.replace(': ', '\n')}\n\`\`\``
    const [wish] = own.split(': ')
    around.models.when(isRouting, { json: { intent: 'unsure' } })
    around.models.when(isAnswering, ({ question }) =>
      /yes or no/.test(question)
        ? 'Yes.'
        : written
            .split(' & ')
            .map((one) => blockOf(`${wish}: ${one}`))
            .join('\n'),
    )
    around.models.when(isForTitles, named.replaceAll(' & ', '\n'))
    around.models.when(isWrittenAnew, blockOf(own))
    const isAsked = /^\d$/.test(named)
    await around.agree(() => around.say(text, chat.id), isAsked ? Number(named) : 1)
    const all = [
      ...state.notes74.flatMap(({ title, text }) =>
        notes[title] === text ? [] : title in notes ? `${title}: ${text}` : text,
      ),
      ...state.facts.filter((one) => !one.startsWith('Preferred')),
      ...[...state.ideas105.list, ...state.goals104.list].map(({ title }) => title),
      ...schedulerMirrorRead20().map((one) => one.text),
      ...lifeLog98List().map((one) => `${'amount' in one && one.amount} ${one.note}`),
      ...chat.messages.flatMap(({ confirm74, content }) =>
        confirm74 && confirm74.kind !== 'keep-read' && !(isAsked && confirm74.kind === 'which-line')
          ? `? ${content}`
          : [],
      ),
    ]
    expect(all.join(' | ').replaceAll('\n', '\\n')).toBe(kept)
  },
)
