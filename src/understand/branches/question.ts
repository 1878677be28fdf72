import { evaluateWantReadiness20, isPurpose } from '#builder/plan/requirements'
import { builderSays } from '#builder/says'
import { canBuild } from '#builder/wishes'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { detectBrowserOpen } from '#rules/asks/page-wanted'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'
import { lookUpsFor, requestsFor } from '#tools/look-up-requests'

const finished = ['done', 'incomplete', 'partial', 'paused', 'error']

function hasFinishedBuild({ buildJob: job }: Chat): boolean {
  const hasFiles = Boolean(job?.manifest?.length) && Object.keys(job?.files ?? {}).length > 0
  return hasFiles && finished.includes(job?.status ?? '')
}

const languages: Record<string, string> = { python: 'Python', typescript: 'TypeScript' }

/** A question that reads like an order for the builder gets one question back. */
export async function askAboutBuild({ text, chat, understanding }: Asked): Promise<Outcome> {
  const language =
    hasFinishedBuild(chat) && (await import('#builder/plan/builds-with-plan')).convertAmbiguous75(text, understanding)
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

/** A browser goes where the message names a place; everything else is searched for. */
export function search({ text, understanding }: Asked): Outcome {
  const query = understanding.search?.query
  if (!query || understanding.browser?.url || detectBrowserOpen(text)?.named) return { handled: false }
  return { handled: false, preDetectedTools: requestsFor(understanding.live ?? lookUpsFor(query)) }
}
