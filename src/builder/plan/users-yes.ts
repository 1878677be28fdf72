import { ensureConversationState20, transitionConversationState20 } from '#builder/conversation'
import { keepStory } from '#builder/delivery/story'
import { resolvePassScope20 } from '#builder/finished/which-files'
import { buildHold75 } from '#builder/job/hold-builds'
import { type Authorization, type BuildJob, emptyJob } from '#builder/job/job-record'
import { jobEvent20, newJobId20 } from '#builder/job/job-status'
import type { BuildSpec } from '#builder/plan/requirements'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { oc2DeriveDescription130 } from '#rules/builds/names'
import { sha256hex20 } from '#rules/hash'
import { safely } from '#rules/text'

type Plan = { files?: readonly { path: string }[] } | null | undefined

/** The user's yes to this description and these files. It is used up by the one job that it starts. */
export function makeAuthorization20(
  spec: Pick<BuildSpec, 'specText'>,
  plan: Plan,
  kind: Authorization['kind'] = 'fresh',
): Authorization {
  const paths = (plan?.files ?? []).map(({ path }) => path)
  return {
    permission: 'GRANTED',
    kind,
    hash: sha256hex20(JSON.stringify({ spec: spec.specText, plan: paths })),
    specHash: sha256hex20(spec.specText ?? ''),
    planHash: sha256hex20(JSON.stringify(paths)),
    createdAt: Date.now(),
  }
}

/** False also when the description has changed since the plan was shown. */
export function canStartBuild20(chat: Chat, grant: Authorization | null | undefined): boolean {
  ensureConversationState20(chat)
  if (buildHold75(chat)) return false
  if (grant?.permission !== 'GRANTED' || !grant.hash || !grant.planHash) return false
  return !isOfAnotherSpec(chat, grant)
}

function isOfAnotherSpec({ conv20 }: Chat, { fromStaged20, specHash }: Authorization): boolean {
  const shown = conv20?.stagedSpec20?.specText
  return Boolean(fromStaged20 && specHash && shown) && sha256hex20(shown!) !== specHash
}

/** Makes a job of what the user has said yes to, or gives the existing one a new order. Throws when it may not. */
export function jobStart20(
  spec: BuildSpec | null | undefined,
  grant: Authorization | null | undefined,
  chat: Chat,
  existing?: BuildJob | null,
): BuildJob {
  if (!spec?.requirements?.length) throw new Error('jobStart20: raw or empty spec')
  if (grant?.permission !== 'GRANTED' || !grant.hash) throw new Error('jobStart20: no authorisation')
  if (!canStartBuild20(chat, grant)) throw new Error('jobStart20: not authorised')
  const job = existing ?? emptyJob()
  const now = Date.now()
  // It stays the same for good: the card and the lines of the build go by it.
  job.jobId20 ||= newJobId20()
  const { specText = '', requirements } = spec
  Object.assign(grant, { jobId20: job.jobId20, action20: 'build', grantedAt20: now })
  Object.assign(job, {
    jobKind20: grant.kind ?? 'fresh',
    specText20: specText,
    description130: safely(() => oc2DeriveDescription130(specText, job.projectName ?? ''), job.description130),
    requirements20: [...requirements],
    planHash20: grant.planHash ?? '',
    authorization20: grant,
    authorised20: true,
    written20: {},
    corrections: [],
    fileState20: {},
    title20: '',
    // What was found while it was built before says nothing of this order.
    ...{ failures20: [], skipped20: [], gutKept93: [], scopeKept98: [], zipSkipped75: [], envExample63: [] },
    ...{ undoBefore20: undefined, clampSkip24: null, hiddenFromChat20: false },
    projectName: grant.kind === 'update' ? (job.projectName ?? '') : '',
    statusVersion20: (job.statusVersion20 ?? 0) + 1,
    updatedAt20: now,
  } satisfies Partial<BuildJob>)
  job.scope20 = resolvePassScope20(specText, job.jobKind20!, job)
  ensureConversationState20(chat).lastAuthorization20 = grant
  return job
}

export type Refusal = 'hold' | 'spec-changed' | 'no-clear-go-ahead' | 'gate'

declare module '#core/records' {
  interface Chat {
    /** Why the latest go-ahead has built nothing, until it has been told. */
    buildStartFail75?: Refusal
  }
}

/** Makes the job of a plan that the user has approved. Whoever calls it starts the run. */
export function authorizeAndStartBuild20(chat: Chat, spec: BuildSpec, grant: Authorization): BuildJob | null {
  const mayStart = canStartBuild20(chat, grant)
  if (!mayStart || chat.conv20?.buildAuthTurn34?.status !== 'OK') {
    chat.buildStartFail75 = mayStart ? 'no-clear-go-ahead' : buildStartFail75(chat, grant)
    return null
  }
  const job = jobStart20(spec, grant, chat)
  keepStory(chat)
  chat.buildJob = job
  jobEvent20(job, 'allow', 'Build approved — starting from the approved plan')
  chat.build = true
  transitionConversationState20(chat, { buildPermission20: 'CONSUMED', lastAuthorization20: grant })
  save(chat)
  return job
}

/** Why a go-ahead built nothing. */
export function buildStartFail75(chat: Chat, grant: Authorization | null | undefined): Refusal {
  return safely(() => {
    if (buildHold75(chat)) return 'hold'
    if (grant && isOfAnotherSpec(chat, grant)) return 'spec-changed'
    return chat.conv20?.buildAuthTurn34?.status === 'OK' ? 'gate' : 'no-clear-go-ahead'
  }, 'gate')
}

/** The order of this job is dead, and it never runs again by itself. A later order may still use its files. */
export function markUnauthorisedJob20(chat: Chat, job: BuildJob): void {
  Object.assign(job, { authorised20: false, stopReason: 'USER_REQUESTED_INVALID_BUILD', stop: true })
  save(chat)
}
