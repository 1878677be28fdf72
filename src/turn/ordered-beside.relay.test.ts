import { expect, test, vi } from 'vitest'
import '#schedule/offers'
import { late } from '#core/late'
import { isAnswering } from '#core/running'
import { openChat, state } from '#core/state'
import { orderedBeside } from '#turn/ordered-beside'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { untilKnown } from '#wishes/read'

const { say } = wholeTurns()

test.each([
  ['Make a PDF of this and remind me tomorrow at 9 to send it', 1],
  ['Mach daraus ein PDF und erinnere mich morgen um 9 an die Post', 1],
  ['Make a PDF of this and make it pretty', 0],
  ['Make a PDF of this and send it to Ann', 0],
  ['Make a PDF of my notes and my plan', 0],
  ['Remind me tomorrow at 9 to send it', 0],
  [`Make a PDF of this: ${'The rent is due. '.repeat(20)} and remind me tomorrow at 9 to send it`, 0],
])('%s', async (text, count) => {
  await say('Hello')
  await untilKnown(text, openChat()!)
  expect(orderedBeside(text, openChat()!)).toHaveLength(count)
})

test('what is ordered beside a PDF is done as well', async () => {
  await say('Hello')
  const chat = openChat()!
  chat.messages.at(-1)!.content = 'The rent is due on the first of each month, and the key lies under the mat. '.repeat(
    20,
  )
  const isFree: boolean[] = []
  late.sendWaiting = (id) => void isFree.push(!isAnswering(id))
  await say('Make a PDF of this and remind me tomorrow at 9 to send it', chat.id)
  const said = () => state.chats[chat.id]!.messages.slice(3).map(({ content, pdfName }) => pdfName ?? content)
  await vi.waitFor(
    () => expect(said()).toEqual([expect.stringMatching(/\.pdf$/), expect.stringContaining('remind')]),
    8000,
  )
  // What was written meanwhile is sent now.
  await vi.waitFor(() => expect(isFree.at(-1)).toBe(true))
})
