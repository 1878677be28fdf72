import {
  type BuildSpec,
  buildSpecFromLedger20,
  canonicalProjectRequirements20,
  wantLedger20,
} from '#builder/plan/requirements'
import type { StagedPlan } from '#builder/plan/shown-plan'
import type { Chat, Message } from '#core/records'
import type { Requirement } from '#rules/builds/requirements'
import { sha256hex20 } from '#rules/hash'
import { safely } from '#rules/text'

const keyOf = ({ claim_id, source_message_id }: Requirement) => `${claim_id ?? ''}|${source_message_id ?? ''}`

/** While an earlier build of the chat is still written, what is asked for now is another one. */
export function scopeSpecToCurrentBuild1(chat: Chat, spec: BuildSpec): BuildSpec {
  return safely(() => {
    const { requirements20: built = [], status = '' } = chat.buildJob ?? {}
    if (!['planning', 'building', 'verifying'].includes(status.trim().toLowerCase())) return spec
    const taken = new Set(built.map(keyOf))
    const requirements = spec.requirements.filter((one) => !taken.has(keyOf(one)))
    return requirements.length === spec.requirements.length ? spec : specOf(requirements, spec)
  }, spec)
}

function specOf(
  requirements: Requirement[],
  { revision20, what_user_wants }: Pick<BuildSpec, 'revision20' | 'what_user_wants'>,
): BuildSpec {
  return { specText: requirements.map(({ claim }) => claim).join('\n'), requirements, revision20, what_user_wants }
}

/** What is to be built next, as far as the user has said, with what was found for it. */
export function wantedNow(chat: Chat): BuildSpec | null {
  const spec = buildSpecFromLedger20(chat)
  const found = chat.conv20?.seedSpec20
  if (!spec || !found) return spec && scopeSpecToCurrentBuild1(chat, spec)
  return scopeSpecToCurrentBuild1(chat, {
    ...spec,
    specText: `${spec.specText}\n${found.specText}`,
    requirements: [...spec.requirements, ...found.requirements],
  })
}

/** A description that came from elsewhere than the talk: from files, from the findings of the browser, or with the build. */
export function specAlreadyGiven83({ conv20, buildJob }: Chat): BuildSpec | null {
  return safely(() => {
    const { specText20 = '', requirements20 = [] } = buildJob ?? {}
    const ofJob: Partial<BuildSpec> = { specText: specText20, requirements: [...requirements20] }
    const given = [conv20?.stagedSpec20, conv20?.seedSpec20, ofJob].find(
      (spec) => spec?.requirements?.length && spec.specText?.trim(),
    )
    if (!given) return null
    const { specText = '', requirements = [] } = given
    return { specText, requirements, revision20: given.revision20 ?? 0, what_user_wants: specText }
  }, null)
}

/** What was said has changed since this plan was drawn, and not merely been said again. */
export function isStale(chat: Chat, plan: StagedPlan): boolean {
  if (plan.specRevision20 === wantLedger20(chat).revision20) return false
  const spec = wantedNow(chat)
  return spec !== null && !isDrawnFrom(plan, spec)
}

export function isDrawnFrom(plan: StagedPlan, spec: BuildSpec): boolean {
  return plan.specCanonical34 === sha256hex20(canonicalProjectRequirements20(spec))
}

const starter = {
  'fb114-purpose': 'A personal task manager app',
  'fb114-f1': 'Create a task',
  'fb114-f2': 'View the list of tasks',
  'fb114-f3': 'Edit a task',
  'fb114-f4': 'Complete a task',
  'fb114-f5': 'Delete a task',
  'fb114-f6': 'Tasks are stored in the browser (localStorage)',
}

/** What a plan starts from when the user wants something built and has not said what, also when asked. */
export function fallbackRequirements114(trigger?: Message | null): Requirement[] {
  return Object.entries(starter).map(([claim_id, claim], place) => ({
    claim_id,
    claim,
    type: place === 0 ? 'purpose' : 'feature',
    polarity: 'POSITIVE',
    source_message_id: trigger?.id20 ?? '',
    quote: typeof trigger?.content === 'string' ? trigger.content : '',
  }))
}

/** The description without a look at its proofs, for one that the user has confirmed. */
export function unprovenSpec(chat: Chat): BuildSpec | null {
  const { requirements, revision20, current_want } = wantLedger20(chat)
  const live = requirements.filter(
    ({ status20, polarity, claim }) => status20 !== 'SUPERSEDED' && polarity !== 'NEGATIVE' && claim,
  )
  if (live.length === 0) return null
  const spec = specOf(live, { revision20, what_user_wants: current_want })
  return { ...spec, what_user_wants: current_want || spec.specText }
}
