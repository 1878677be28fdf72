/*
 * Answers an order that can't be followed with a question: about the verb, the topic or the
 * vagueness that unclearIn finds, or else about the reading in what_user_wants, offered as a yes
 * button.
 */
import { createOptions104 } from '#render/reply-options'
import { intentTextOf } from '#rules/asks/turn-text'
import { oneLine } from '#rules/text'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'
import { understandSays } from '#understand/says'
import { unclearIn } from '#understand/unclear'

/** Once, instead of making something up. A yes means the reading that was shown. */
export function askBack({ text, chat, said, understanding }: Asked): Promise<Outcome> {
  const says = understandSays(said)
  const unclear = unclearIn(intentTextOf(text), chat)
  if (unclear?.verb) return say(chat, says('unclear.verb', { verb: unclear.verb }))
  if (unclear) return say(chat, says(unclear.topic ? 'unclear.topic' : 'unclear.vague', { ...unclear }))
  const reading = oneLine(understanding.what_user_wants.replace(/[<>]/g, ''))
  // "call ann" as a reading of "Call Ann" would only echo the user, so other words are asked for
  // instead.
  if (!reading || reading.toLowerCase() === oneLine(text).toLowerCase()) return say(chat, says('unclear.words'))
  const yes = { label: says('unclear.yes'), text: reading, isYes: true }
  return say(chat, says('unclear.read', { reading }), { options104: createOptions104([yes]).options104 })
}
