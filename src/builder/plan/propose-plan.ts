import { ensureConversationState20, transitionConversationState20 } from '#builder/conversation'
import { offerStage } from '#builder/job/stage-action'
import {
  fallbackRequirements114,
  isDrawnFrom,
  isStale,
  scopeSpecToCurrentBuild1,
  specAlreadyGiven83,
  unprovenSpec,
  wantedNow,
} from '#builder/plan/description'
import { r6PlanEnter20 } from '#builder/plan/enter-plan-mode'
import { buildPlan20, type DrawnPlan, type NoPlan } from '#builder/plan/plan'
import { fileLines, planDetails, planDropped54, wishIn } from '#builder/plan/plan-words'
import {
  type BuildSpec,
  buildSpecFromLedger20,
  isPurpose,
  ledgerAdd20,
  supersedeStalePurposes707,
  supersedeStaleReqs708,
  wantLedger20,
} from '#builder/plan/requirements'
import type { Settled, StagedPlan } from '#builder/plan/shown-plan'
import { builderSays } from '#builder/says'
import { postAssistant20 } from '#chats/post'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import type { Requirement } from '#rules/builds/requirements'
import { literal } from '#rules/language/literal'

/** What a message was understood to want, as far as a build goes by it. */
export interface Wanted {
  what_user_wants?: string
  requirements?: readonly Requirement[]
  /** Open questions, in plain phrases. */
  missing?: readonly string[] | undefined
}

/** The turn was stopped while a model planned: nothing is said, and nothing has changed. */
const stopped: Settled = { handled: false }
const done: Settled = { handled: true }

/** Posts what the user reads of a stage, with the button that leads to the next one. */
export async function tell(chat: Chat, text: string, more: Partial<Message> = {}): Promise<Settled> {
  await postAssistant20(chat, text, { ...offerStage(chat), ...more })
  return done
}

/** One sentence and one question. Whoever wants to see the files opens them. */
export function tellPlan(
  chat: Chat,
  text: string,
  plan: StagedPlan,
  { spec, missing, isOpen }: { spec: Pick<BuildSpec, 'requirements'>; missing?: readonly string[]; isOpen?: boolean },
): Promise<Settled> {
  // No file of the project changes while its plan is discussed.
  r6PlanEnter20(chat, 'plan')
  transitionConversationState20(chat, { isDeclined: false })
  return tell(chat, `${text} ${builderSays(chat)('shall')}`, {
    planDropped54: planDropped54(plan),
    details: planDetails(plan, spec, builderSays(chat), missing),
    ...(isOpen && { detailsOpen: true }),
  })
}

/** A plan as it is kept until the user says yes. */
export function staged(
  chat: Chat,
  { files, project, specHash, specCanonical34, dropped32 }: DrawnPlan & { ok: true },
): StagedPlan {
  return { files, project, specHash, specCanonical34, specRevision20: wantLedger20(chat).revision20, dropped32 }
}

/** Shows what was understood together with the files to be written, and asks one question. Nothing is built yet. */
export async function stageBuildProposal20(chat: Chat, wanted: Wanted, stop?: AbortSignal): Promise<Settled> {
  const { what_user_wants: want = '', requirements = [], missing = [] } = wanted
  supersedeStalePurposes707(chat, requirements)
  supersedeStaleReqs708(chat, requirements)
  const given = () => {
    const spec = requirements.some(isPurpose) ? null : specAlreadyGiven83(chat)
    return spec && scopeSpecToCurrentBuild1(chat, spec)
  }
  const spec = wantedNow(chat) ?? given()
  if (!spec) return clarifyOrFallback114(chat, stop)
  const plan = await buildPlan20(chat, spec, stop)
  if (stop?.aborted) return stopped
  transitionConversationState20(chat, {
    stage: 'AWAITING_SPEC_CONFIRMATION',
    stagedSpec20: spec,
    specConfirmed20: false,
    planApproved20: false,
  })
  const shown = plan.ok ? staged(chat, plan) : null
  if (shown) transitionConversationState20(chat, { stage: 'AWAITING_PLAN_APPROVAL', stagedPlan20: shown })
  const line = builderSays(chat)('understood', { wish: wishIn(spec, { want, name: shown?.project }) })
  if (shown) return tellPlan(chat, line, shown, { spec, missing })
  return tell(chat, `${line} ${plan.ok || notDrawn(chat, plan)}`)
}

const notDrawn = (chat: Chat, { reason }: NoPlan) =>
  builderSays(chat)(reason === 'TRANSPORT_FAILED' ? 'stage.unreachable' : 'stage.unusable')

/** What was said stays, whatever became of its plan. */
function waitWith(spec: BuildSpec, chat: Chat): void {
  transitionConversationState20(chat, { stagedSpec20: spec, specConfirmed20: true, stage: 'AWAITING_DESCRIPTION' })
}

/** The plan of a description that needs no further yes. */
export async function afterSpecConfirmed20(
  chat: Chat,
  _wanted?: Wanted,
  stop?: AbortSignal,
  head?: string,
): Promise<Settled> {
  const spec = wantedNow(chat) ?? unprovenSpec(chat) ?? specAlreadyGiven83(chat)
  if (!spec) return clarifyOrFallback114(chat, stop)
  const plan = await buildPlan20(chat, spec, stop)
  if (stop?.aborted) return stopped
  if (!plan.ok) {
    waitWith(spec, chat)
    save(chat)
    return tell(chat, `${head ?? builderSays(chat)('understood', { wish: wishIn(spec) })} ${notDrawn(chat, plan)}`)
  }
  return showDrawn(
    chat,
    spec,
    staged(chat, plan),
    head ?? builderSays(chat)('understood', { wish: wishIn(spec, { name: plan.project }) }),
  )
}

function showDrawn(chat: Chat, spec: BuildSpec, plan: StagedPlan, head: string): Promise<Settled> {
  transitionConversationState20(chat, {
    stagedSpec20: spec,
    stagedPlan20: plan,
    specConfirmed20: true,
    stage: 'AWAITING_PLAN_APPROVAL',
  })
  return tellPlan(chat, head, plan, { spec })
}

/** Asks once what is to be built. Who still doesn't say gets the plan of a small app to start from. */
export async function clarifyOrFallback114(chat: Chat, stop?: AbortSignal): Promise<Settled> {
  if (!ensureConversationState20(chat).clarificationAsked114) {
    transitionConversationState20(chat, { clarificationAsked114: true, stage: 'AWAITING_DESCRIPTION' })
    return tell(chat, builderSays(chat)('whatFor'))
  }
  const trigger = chat.messages.findLast(({ role }) => role === 'user')
  for (const entry of fallbackRequirements114(trigger)) ledgerAdd20(chat, entry)
  const spec = buildSpecFromLedger20(chat)
  if (!spec) return tell(chat, builderSays(chat)('stage.noMessage'))
  const plan = await buildPlan20(chat, spec, stop)
  if (stop?.aborted) return stopped
  if (!plan.ok) {
    waitWith(spec, chat)
    return tell(chat, notDrawn(chat, plan))
  }
  return showDrawn(chat, spec, staged(chat, plan), builderSays(chat)('stage.startSmall'))
}

/** The user's yes to what was understood, where no plan could be shown with it. */
export async function confirmSpec(chat: Chat, stop?: AbortSignal): Promise<Settled> {
  const { stagedSpec20: shown, stagedPlan20: before } = ensureConversationState20(chat)
  if (!shown) return tell(chat, builderSays(chat)('stage.noDescription'))
  const spec = shown.revision20 === wantLedger20(chat).revision20 ? shown : (wantedNow(chat) ?? shown)
  let plan = before
  if (!plan || !isDrawnFrom(plan, spec)) {
    const drawn = await buildPlan20(chat, spec, stop)
    if (stop?.aborted) return stopped
    if (!drawn.ok) {
      waitWith(spec, chat)
      return tell(chat, `${builderSays(chat)('understood', { wish: wishIn(spec) })} ${notDrawn(chat, drawn)}`)
    }
    plan = staged(chat, drawn)
  }
  return showDrawn(chat, spec, plan, builderSays(chat)('stage.planReady'))
}

export const tellNoPlan = (chat: Chat): Promise<Settled> => tell(chat, builderSays(chat)('stage.noPlan'))

/** Answers who wants to see the plan, by where the build stands. */
export async function showPlan32(chat: Chat, wanted?: Wanted, stop?: AbortSignal): Promise<Settled> {
  const words = builderSays(chat)
  const { stage, stagedPlan20: plan, stagedSpec20: spec, specConfirmed20 } = ensureConversationState20(chat)
  const isStaged = stage === 'AWAITING_PLAN_APPROVAL' || stage === 'AWAITING_AUTHORISATION'
  if (isStaged && Array.isArray(plan?.files)) {
    if (stage === 'AWAITING_PLAN_APPROVAL' && isStale(chat, plan)) return afterSpecConfirmed20(chat, wanted, stop)
    return tellPlan(chat, words('stage.hereIsPlan'), plan, { spec: spec ?? { requirements: [] }, isOpen: true })
  }
  if (stage === 'AWAITING_DESCRIPTION' && specConfirmed20) return afterSpecConfirmed20(chat, wanted, stop)
  if (stage === 'AWAITING_SPEC_CONFIRMATION') return tell(chat, words('stage.notPlannedYet'))
  const { manifest = [], files = {}, projectName } = chat.buildJob ?? {}
  const lines = fileLines(manifest.length > 0 ? manifest : Object.keys(files))
  if (!lines) return tellNoPlan(chat)
  return tell(
    chat,
    `${words('stage.filesOf', { name: literal(projectName ?? '') })}\n\n${lines}\n\n${words('stage.shallChange')}`,
  )
}

/** Puts a file back that was left out of the plan. */
export async function handleAddBack54(chat: Chat, path: string): Promise<Settled> {
  const plan = ensureConversationState20(chat).stagedPlan20
  if (!Array.isArray(plan?.files) || !path) return done
  const back = { path, desc: 'Added back from the plan screen', req: [] }
  const files = plan.files.some((file) => file.path === path) ? plan.files : [...plan.files, back]
  const dropped32 = (plan.dropped32 ?? []).filter((one) => (typeof one === 'string' ? one : one.path) !== path)
  transitionConversationState20(chat, { stagedPlan20: { ...plan, files, dropped32 } })
  save(chat)
  return showPlan32(chat)
}
