import { evaluateWantReadiness20, isPurpose } from '#builder/requirements'
import { builderSays } from '#builder/says'
import { canBuild } from '#builder/wishes'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { formatDateTimeAnswer20 } from '#models/context-lines'
import { createOptions104 } from '#render/reply-options'
import { intentTextOf } from '#rules/asks/turn-text'
import { detectBrowserOpen } from '#rules/pages/urls'
import { oneLine } from '#rules/text'
import { addDays, partsIn, twoDigits } from '#rules/time/calendar'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'
import { lookUpsFor, requestsFor } from '#tools/look-up-requests'
import { understandSays } from '#understand/says'
import { unclearIn } from '#understand/unclear'

const finished = ['done', 'incomplete', 'partial', 'paused', 'error']

function hasFinishedBuild({ buildJob: job }: Chat): boolean {
  const hasFiles = Boolean(job?.manifest?.length) && Object.keys(job?.files ?? {}).length > 0
  return hasFiles && finished.includes(job?.status ?? '')
}

const languages: Record<string, string> = { python: 'Python', typescript: 'TypeScript' }

/** A question that reads like an order for the builder gets one question back. */
export async function askAboutBuild({ text, chat, understanding }: Asked): Promise<Outcome> {
  const language =
    hasFinishedBuild(chat) && (await import('#builder/builds-with-plan')).convertAmbiguous75(text, understanding)
  if (language) {
    const name = languages[language] ?? 'JavaScript'
    return say(chat, builderSays(chat)('stage.convert', { language: name }))
  }
  // Behind a finished build, small models say "enough" to "Thanks, looks great" as well.
  const isTold = understanding.requirements.some(isPurpose)
  const isReady = () => isTold && canBuild() && evaluateWantReadiness20(understanding).ready
  if (!guard('Judging a description', isReady, false)) return null
  return say(chat, builderSays(chat)('couldBuild'))
}

/** Once, instead of making something up. A yes means the reading that was shown. */
export function askBack({ text, chat, said, understanding }: Asked): Promise<Outcome> {
  const says = understandSays(said)
  const unclear = unclearIn(intentTextOf(text), chat)
  if (unclear?.verb) return say(chat, says('unclear.verb', { verb: unclear.verb }))
  if (unclear) return say(chat, says(unclear.topic ? 'unclear.topic' : 'unclear.vague', { ...unclear }))
  const reading = oneLine(understanding.what_user_wants.replace(/[<>]/g, ''))
  if (!reading || reading.toLowerCase() === oneLine(text).toLowerCase()) return say(chat, says('unclear.words'))
  const yes = { label: says('unclear.yes'), text: reading, isYes: true }
  return say(chat, says('unclear.read', { reading }), { options104: createOptions104([yes]).options104 })
}

/** A browser goes where the message names a place; everything else is searched for. */
export function search({ text, understanding }: Asked): Outcome {
  const query = understanding.search?.query
  if (!query || understanding.browser?.url || detectBrowserOpen(text)?.named) return { handled: false }
  return { handled: false, preDetectedTools: requestsFor(understanding.live ?? lookUpsFor(query)) }
}

/** From the device's clock alone. */
export function tellTime({ chat, said, understanding }: Asked): Promise<Outcome> {
  const which = understanding.datetime?.which ?? 'now'
  const today = partsIn(Date.now(), userZone())
  const { y, mo, d } = addDays(today, which === 'tomorrow' ? 1 : which === 'yesterday' ? -1 : 0)
  const form = new Intl.DateTimeFormat(localeOf(said), { dateStyle: 'full', timeZone: 'UTC' })
  const about = {
    answer: formatDateTimeAnswer20(which),
    ...{ date: form.format(Date.UTC(y, mo - 1, d)), hour: today.h, minutes: twoDigits(today.mi) },
  }
  return say(chat, understandSays(said)(which === 'today' ? 'now' : which, about))
}
