import type { BuildJob } from '#builder/job/job-record'
import { builderSays } from '#builder/says'
import { askOnce74 } from '#chats/ask-once'
import { cameFromOthers } from '#chats/others-words'
import { postAssistant20 } from '#chats/post'
import type { Chat } from '#core/records'
import { literal } from '#rules/language/literal'
import { textOf } from '#rules/text'

/**
 * A project may come half-built, in a chat that somebody else has made. “Continue” would have it written as they want it, in the user's name: so they first see all that was
 * ordered, and with their yes it is their own order.
 */
export async function isOwnOrder(chat: Chat, job: BuildJob): Promise<boolean> {
  if (!job.ofOthers || !(chat.brought || cameFromOthers(chat))) return true
  const { zipSpec, specText20, iterateRequest, corrections = [], manifest = [] } = job
  const parts = manifest.map(({ path, desc }) => [path, desc].filter(Boolean).join(': '))
  const ordered = [zipSpec, specText20, iterateRequest, ...corrections].flatMap((text) => textOf(text).split('\n'))
  const lines = [...ordered, ...parts].filter((line) => line.trim()).map((line) => `- ${literal(line)}`)
  const words = builderSays(chat)
  const answer = await askOnce74(chat, {
    kind: 'build-of-others',
    text: `${words('others.ask')}\n\n${[...new Set(lines)].join('\n')}`,
    outsideText: true,
    ofAbove: true,
    buttons: [
      { id: 'do', label: words('goOn') },
      { id: 'leave', label: words('others.no') },
    ],
  })
  if (answer === 'do') delete job.ofOthers
  else if (answer === 'leave') await postAssistant20(chat, words('stage.leftAtThat'))
  return answer === 'do'
}
