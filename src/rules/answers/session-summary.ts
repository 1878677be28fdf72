import { cut, oneLine, safely, shorten, textOf } from '#rules/text'

export interface SpokenMessage {
  role?: string
  content?: string
}

/** The last question and its answer, in the words of the chat. A short exchange leaves nothing worth recalling. */
export function sessionSummaryText(chat: { messages?: readonly SpokenMessage[] } | null | undefined): string {
  return safely(() => {
    const said = chat!.messages!.filter(({ content }) => /\S/.test(textOf(content)))
    if (said.filter(({ role }) => role === 'user').length < 3) return ''
    const newest = (role: string, opening: string) => {
      const message = said.findLast((candidate) => candidate.role === role)
      return message ? [`${opening}: ${shorten(oneLine(textOf(message.content)), 130)}`] : []
    }
    return cut([...newest('user', 'You asked'), ...newest('assistant', 'I replied')].join(' — '), 280)
  }, '')
}
