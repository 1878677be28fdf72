import { browserSays } from '#browser/says'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { anyCode } from '#rules/phrases'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'

export async function passCode({ chat, said, understanding }: Asked): Promise<Outcome> {
  const { code } = understanding
  if (!code || !(await late.lvFeedCode74?.(chat.id, code))) return null
  forgetCode(chat, code)
  return say(chat, browserSays(said)('codePassed'))
}

/** The user was told that a code is used once and never kept. */
function forgetCode(chat: Chat, code: string): void {
  const written = anyCode(code)
  const hide = (text: string) => text.replace(written, '[sign-in code]')
  const message = chat.messages.findLast(({ role, content }) => role === 'user' && hide(content) !== content)
  if (message) message.content = hide(message.content)
  // A new chat is named after its first message.
  chat.title = hide(chat.title)
  // Both hold nothing but JSON, and the code may stand in any of their texts; in a time it stands by chance.
  const cleaned = <T>(record: T): T =>
    JSON.parse(JSON.stringify(record), (_, value) => (typeof value === 'string' ? hide(value) : value))
  if (chat.conv20?.lastUnderstanding20) chat.conv20.lastUnderstanding20 = cleaned(chat.conv20.lastUnderstanding20)
  if (chat.eventLog20) chat.eventLog20 = cleaned(chat.eventLog20)
  save()
}

export async function passAnswer({ chat, said, understanding }: Asked): Promise<Outcome> {
  const { askAnswer = '', askChoice = null } = understanding
  if (!(await late.lvFeedAnswer76?.(chat.id, askAnswer, askChoice))) return null
  return say(chat, browserSays(said)('answerPassed'))
}

export async function renameTask({ chat, said, understanding }: Asked): Promise<Outcome> {
  const { renameJobId = '', renameTitle = '' } = understanding.browser ?? {}
  const title = await late.lvRenameBrowserTask107?.(renameJobId, renameTitle)
  return title ? say(chat, browserSays(said)('renamed', { title })) : null
}
