import { ensureConversationState20, transitionConversationState20 } from '#builder/conversation'
import { singleFileAskOf } from '#builder/finished/one-file-asked'
import { scopeOf } from '#builder/finished/which-files'
import { jobCommand20 } from '#builder/job/job-orders'
import type { BuildJob, PlannedEntry } from '#builder/job/job-record'
import { anyBuildRunning144, isBuilding } from '#builder/job/lock'
import { isStale, wantedNow } from '#builder/plan/description'
import { buildPlan20, type DrawnPlan } from '#builder/plan/plan'
import { wishIn } from '#builder/plan/plan-words'
import {
  afterSpecConfirmed20,
  confirmSpec,
  showPlan32,
  stageBuildProposal20,
  staged,
  tell,
  tellNoPlan,
  tellPlan,
  type Wanted,
} from '#builder/plan/propose-plan'
import { type BuildSpec, hasProject } from '#builder/plan/requirements'
import type { Settled, StagedPlan } from '#builder/plan/shown-plan'
import { authorizeAndStartBuild20, makeAuthorization20, type Refusal } from '#builder/plan/users-yes'
import { queueBuild144 } from '#builder/plan/waiting-builds'
import { builderSays } from '#builder/says'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { parseZipName } from '#files/archives/archive-name'
import { comparedPath } from '#rules/builds/project-paths'
import { liveRequirements, type Requirement } from '#rules/builds/requirements'
import { sha256hex20 } from '#rules/hash'

const running: readonly string[] = ['idle', 'planning', 'building', 'verifying']

/** A yes does what comes next, however it was said: the stage alone decides. */
export async function advanceBuildApproval20(chat: Chat, wanted: Wanted, stop?: AbortSignal): Promise<Settled> {
  const { stage, specConfirmed20, planApproved20, stagedSpec20, stagedPlan20 } = ensureConversationState20(chat)
  switch (stage) {
    case 'AWAITING_DESCRIPTION':
      if (specConfirmed20) return afterSpecConfirmed20(chat, wanted, stop)
      // "Now build it" doesn't say what.
      return stageBuildProposal20(chat, { ...wanted, what_user_wants: '' }, stop)
    case 'AWAITING_SPEC_CONFIRMATION':
      return confirmSpec(chat, stop)
    case 'AWAITING_PLAN_APPROVAL':
      return startStagedBuild33(chat, {}, stop)
    case 'AWAITING_AUTHORISATION':
      return stagedSpec20 && stagedPlan20 && specConfirmed20 && planApproved20
        ? startStagedBuild33(chat, {}, stop)
        : tell(chat, builderSays(chat)('stage.nothingYet'))
    case 'BUILDING':
      if (isUnderWay(chat)) return tell(chat, builderSays(chat)('isRunning'))
      if (await goesOn(chat)) return { handled: true }
      return hasProject(chat) ? tell(chat, builderSays(chat)('stage.isBuilt')) : tellNoPlan(chat)
    default:
      return backToPlan(chat, wanted, stop)
  }
}

/** "Build it" takes up one that was stopped. */
async function goesOn(chat: Chat): Promise<boolean> {
  const command = jobCommand20('continue', chat)
  if (!command) return false
  await late.handleJobCommand20?.(command, chat)
  return true
}

/** After a cancel: "start building" shows the plan again, with its one question. */
function backToPlan(chat: Chat, wanted: Wanted, stop?: AbortSignal): Promise<Settled> {
  const { stagedSpec20, stagedPlan20: plan } = ensureConversationState20(chat)
  if (!stagedSpec20) return tellNoPlan(chat)
  if (!plan?.files?.length || isStale(chat, plan)) return afterSpecConfirmed20(chat, wanted, stop)
  transitionConversationState20(chat, { stage: 'AWAITING_PLAN_APPROVAL' })
  return showPlan32(chat, wanted, stop)
}

function isUnderWay({ conv20, buildJob }: Chat): boolean {
  return conv20?.stage === 'BUILDING' && buildJob != null && running.includes(buildJob.status ?? 'idle')
}

/**
 * Makes a build of the plan that was shown, and nothing else does. `fromQueue144` says that it has waited for another
 * one, and is not to wait again.
 */
export async function startStagedBuild33(
  chat: Chat,
  { fromQueue144 = false }: { fromQueue144?: boolean } = {},
  stop?: AbortSignal,
): Promise<Settled> {
  if (fromQueue144) {
    // It was said yes to, and may have been taken back or described anew while it waited.
    if (ensureConversationState20(chat).stage !== 'AWAITING_PLAN_APPROVAL') return { handled: false }
    transitionConversationState20(chat, { buildAuthTurn34: { status: 'OK' } })
  }
  if (isUnderWay(chat)) return tell(chat, builderSays(chat)('isRunning'))
  const shown = ensureConversationState20(chat).stagedPlan20
  if (!ensureConversationState20(chat).stagedSpec20?.requirements?.length || !shown?.files?.length) {
    return afterSpecConfirmed20(chat, {}, stop)
  }
  if (isStale(chat, shown)) {
    const changed = await reconcile(chat, shown, stop)
    if (changed) return changed
  }
  if (!fromQueue144 && guard('Looking for another build', () => mustWait(chat), false)) {
    transitionConversationState20(chat, { holdBuilds: false, holdRequest20: null })
    queueBuild144(chat.id)
    save(chat)
    return {
      ...(await tell(chat, builderSays(chat)('stage.queued'))),
      queued: true,
    }
  }
  return begin(chat)
}

/** One build at a time runs on a device, also where the chat's own earlier one is still being written. */
const mustWait = (chat: Chat) => isBuilding(chat) || anyBuildRunning144(chat.id)

async function begin(chat: Chat): Promise<Settled> {
  const { stagedSpec20, stagedPlan20 } = ensureConversationState20(chat)
  const [spec, plan] = [stagedSpec20!, stagedPlan20!]
  const grant = Object.assign(makeAuthorization20(spec, plan), { fromStaged20: true as const })
  delete chat.holdUntil20
  transitionConversationState20(chat, {
    specConfirmed20: true,
    planApproved20: true,
    holdBuilds: false,
    stage: 'BUILDING',
    holdRequest20: null,
  })
  const job = authorizeAndStartBuild20(chat, spec, grant)
  if (!job) {
    const reason = chat.buildStartFail75 ?? 'gate'
    delete chat.buildStartFail75
    transitionConversationState20(chat, { stage: 'AWAITING_PLAN_APPROVAL' })
    return tell(chat, refusalIn(chat, reason))
  }
  takePlan(job, spec, plan)
  transitionConversationState20(chat, { seedSpec20: null })
  save(chat)
  void guard('Running a build', async () => late.buildRunPass?.(chat.id), undefined)
  return { handled: true }
}

/** What was approved is what is written: no other file, and none of them forgotten. */
function takePlan(job: BuildJob, { specText }: BuildSpec, { files, project = '' }: StagedPlan): void {
  job.projectName = parseZipName(specText) || project
  job.manifest = files.map(({ path, desc, req }): PlannedEntry => ({ path, desc, req: [...req] }))
  const scope = scopeOf(files)
  const { paths } = scope
  job.scope20 = scope
  const asked = files.length === 1 && singleFileAskOf(specText)
  if (asked && comparedPath(asked) === comparedPath(paths[0]!)) job.fileScope98 = { mode: 'exact', paths }
}

function refusalIn(chat: Chat, reason: Refusal): string {
  if (reason === 'hold') return builderSays(chat)('hold')
  return builderSays(chat)(reason === 'spec-changed' ? 'stage.specChanged' : 'stage.notClear')
}

/** The description has changed since the plan was shown. Something comes back when the yes no longer holds. */
async function reconcile(chat: Chat, shown: StagedPlan, stop?: AbortSignal): Promise<Settled | null> {
  const { preserved, freshSpec, freshPlan } = await reconcilePlan35(chat, shown, stop)
  if (stop?.aborted) return { handled: false }
  if (!freshSpec || !freshPlan) {
    return tell(chat, builderSays(chat)('stage.notRedrawn'))
  }
  const plan = staged(chat, freshPlan)
  transitionConversationState20(chat, { stagedSpec20: freshSpec, stagedPlan20: plan, pendingReconciliation35: null })
  save(chat)
  if (preserved) return null
  const line = `${builderSays(chat)('stage.redrawn')} ${builderSays(chat)('understood', { wish: wishIn(freshSpec, { name: plan.project }) })}`
  return tellPlan(chat, line, plan, { spec: freshSpec })
}

interface Reconciled {
  preserved: boolean
  freshSpec: BuildSpec | null
  freshPlan: (DrawnPlan & { ok: true }) | null
}

/** Whether the plan of what is wanted now is still the one that was approved. */
export async function reconcilePlan35(chat: Chat, shown: StagedPlan, stop?: AbortSignal): Promise<Reconciled> {
  const nothing: Reconciled = { preserved: false, freshSpec: null, freshPlan: null }
  return guard(
    'Comparing a plan with what is wanted now',
    async () => {
      const freshSpec = wantedNow(chat)
      if (!freshSpec) return nothing
      const freshPlan = await buildPlan20(chat, freshSpec, stop)
      if (!freshPlan.ok) return { ...nothing, freshSpec }
      return { preserved: buildPlanStillApproved35(chat, shown, freshPlan, freshSpec), freshSpec, freshPlan }
    },
    nothing,
  )
}

type Files = Pick<StagedPlan, 'files'> | null | undefined

export function buildPlanStillApproved35(
  _chat: Chat,
  shown: Files,
  fresh: Files,
  spec: Pick<BuildSpec, 'requirements'>,
): boolean {
  if (!Array.isArray(shown?.files) || !Array.isArray(fresh?.files)) return false
  return (
    canonicalPlan35(shown.files) === canonicalPlan35(fresh.files) &&
    planCoversRequirements35(fresh.files, spec.requirements)
  )
}

/** The same for two plans with the same files, in whatever order. */
export function canonicalPlan35(files: readonly { path?: string }[]): string {
  const paths = files.flatMap(({ path }) => path || []).sort()
  return sha256hex20(JSON.stringify(paths))
}

/** Nothing that is wanted now is left without a file. */
export function planCoversRequirements35(
  files: readonly { req?: readonly unknown[] }[],
  requirements: readonly Requirement[],
): boolean {
  const cited = new Set(files.flatMap(({ req = [] }) => req.map(String)))
  return liveRequirements(requirements).every(({ claim_id }) => cited.has(claim_id))
}

/** Notes that the description has moved while a plan waits. The yes to it is not lost by that. */
export function recordDescriptionChange35(chat: Chat, _wanted: unknown, before: number): void {
  const { stage, stagedPlan20 } = ensureConversationState20(chat)
  const now = chat.wantLedger20?.revision20 ?? 0
  if (stage !== 'AWAITING_PLAN_APPROVAL' || !stagedPlan20?.files?.length || now === before) return
  transitionConversationState20(chat, { pendingReconciliation35: { at: Date.now(), revision20: now } })
}
