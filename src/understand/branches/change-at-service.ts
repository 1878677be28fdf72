/*
 * Sends a wanted write at a connected service down one of two paths: a domain price goes to
 * `quotePrice`, any other operation to `runWrite`. The line that comes back is said in the chat,
 * along with what `untilAccess` gives for that service.
 */
import { runWrite } from '#connectors/changes/ask-and-change'
import { quotePrice } from '#connectors/changes/domain-price'
import { untilAccess } from '#connectors/changes/may-change'
import { serviceCalled } from '#connectors/changes/service-meant'
import type { Asked } from '#talk/given-to-branches'
import { nothingDone, say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'

/** Changes something at a connected service, after a yes. No model says what has come of it. */
export async function changeService({
  chat,
  text,
  understanding,
  generation,
  files,
  unread,
}: Asked): Promise<Dispatch> {
  const { write } = understanding
  if (!write?.op) return nothingDone
  const line = await (write.op === 'getDomainPrice'
    ? quotePrice(chat, write.args)
    : runWrite(chat, write, generation, files, text, unread))
  const waiting = untilAccess(chat, serviceCalled(write.service ?? ''), text, understanding)
  // Without a line nothing is said here, yet the turn counts as handled.
  return line ? say(chat, line, waiting) : { handled: true }
}
