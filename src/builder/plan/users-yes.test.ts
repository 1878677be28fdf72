/*
 * Follows a yes from grant to job: what stops it from starting one, how long the job may go on,
 * what a new order keeps, and which files may be written. The tests share one chat, made anew
 * before each with builds not held, a staged description and a clear go-ahead, so a test spoils
 * just the condition it is about.
 */
import { beforeEach, expect, test } from 'vitest'
import { transitionConversationState20 } from '#builder/conversation'
import { assertBuildWriteAllowed20, canJobContinue20 } from '#builder/job/may-go-on'
import { r6PlanEnter20, r6PlanLeave20 } from '#builder/plan/enter-plan-mode'
import type { BuildSpec } from '#builder/plan/requirements'
import {
  authorizeAndStartBuild20,
  canStartBuild20,
  jobStart20,
  makeAuthorization20,
  markUnauthorisedJob20,
} from '#builder/plan/users-yes'
import { newChat } from '#chats/new-chat'
import type { Chat } from '#core/records'
import { freshState } from '../../../tests/support/fresh-state'

const claimed = (claim: string) => ({
  ...{ claim_id: claim, claim, type: 'purpose', polarity: 'POSITIVE' },
  ...{ source_message_id: 'm', quote: claim },
})
const spec: BuildSpec = { specText: 'A shop', requirements: [claimed('A shop')], revision20: 1, what_user_wants: '' }
const plan = { files: [{ path: 'index.html' }] }
let chat: Chat

beforeEach(() => {
  freshState()
  chat = newChat()
  transitionConversationState20(chat, { holdBuilds: false, stagedSpec20: spec, buildAuthTurn34: { status: 'OK' } })
})

/**
 * The fromStaged20 mark matters: without it the grant's description is not compared with the
 * staged one, and the spec-changed case below would start a job.
 */
const grantOf = (shown: BuildSpec = spec) =>
  Object.assign(makeAuthorization20(shown, plan), { fromStaged20: true as const })

// Each row breaks one condition of the setup. The reasons are looked for in this order, so a hold
// would hide a changed description.
test.each<[string, Parameters<typeof transitionConversationState20>[1]]>([
  ['hold', { holdBuilds: true }],
  ['spec-changed', { stagedSpec20: { ...spec, specText: 'A diary' } }],
  ['no-clear-go-ahead', { buildAuthTurn34: null }],
])('a yes builds nothing: %s', (reason, state) => {
  transitionConversationState20(chat, state)
  expect([authorizeAndStartBuild20(chat, spec, grantOf()), chat.buildStartFail75, chat.buildJob]).toEqual([
    null,
    reason,
    undefined,
  ])
})

// The grant is complete, but this chat has not had the holdBuilds: false that the setup gives to
// the shared one.
test('a chat that nobody has spoken of builds in holds them', () => {
  expect(canStartBuild20(newChat(), grantOf())).toBe(false)
})

test('a yes is good for one job, until another one takes its place', () => {
  const first = authorizeAndStartBuild20(chat, spec, grantOf())!
  expect(first).toMatchObject({
    status: 'idle',
    projectName: '',
    description130: 'build project',
    activity: [{ text: expect.stringContaining('approved') }],
  })
  expect(canJobContinue20(chat, first)).toBe(true)
  expect(canJobContinue20(chat, { ...first, jobId20: 'another' })).toBe(false)
  expect(canJobContinue20(chat, {})).toBe(true)

  // The new description has to be staged before the start, because the grant's hash is compared
  // with the staged text and not with the spec passed in.
  const diary = { ...spec, specText: 'A diary' }
  transitionConversationState20(chat, { stagedSpec20: diary })
  const second = authorizeAndStartBuild20(chat, diary, grantOf(diary))!
  expect([canJobContinue20(chat, first), canJobContinue20(chat, second)]).toEqual([false, true])
  transitionConversationState20(chat, { holdBuilds: true })
  expect(canJobContinue20(chat, second)).toBe(false)
  // The hold is lifted first, so that the refusal below can only come from the mark on the job.
  transitionConversationState20(chat, { holdBuilds: false })
  markUnauthorisedJob20(chat, second)
  expect(canJobContinue20(chat, second)).toBe(false)
})

test('a job with a new order keeps its files and its id', () => {
  const job = jobStart20(spec, grantOf(), chat)
  // Read out before the second order, since jobStart20 changes the existing job in place and
  // raises its statusVersion20 by one.
  const { jobId20, statusVersion20 } = job
  Object.assign(job, { status: 'done', files: { 'a.js': 'a' }, written20: { 'a.js': 1 } })
  expect(jobStart20(spec, makeAuthorization20(spec, plan, 'update'), chat, job)).toMatchObject({
    ...{ jobId20, jobKind20: 'update', statusVersion20: statusVersion20! + 1, status: 'done' },
    ...{ files: { 'a.js': 'a' }, written20: {} },
  })
  // Empty requirements are refused before the grant is looked at.
  expect(() => jobStart20({ ...spec, requirements: [] }, grantOf(), chat)).toThrow('jobStart20: raw or empty spec')
})

test('no file is written beside the plan, nor while the plan is discussed', () => {
  const job = authorizeAndStartBuild20(chat, spec, grantOf())!
  const write = (path: string) => () => assertBuildWriteAllowed20(chat, job, path)
  expect(write('any.js')).not.toThrow()
  // Until here the job let any.js through; with a manifest, a path outside it is refused.
  job.manifest = plan.files
  expect(write('any.js')).toThrow('build write not allowed: path not in manifest: any.js')
  // index.html is in the manifest, so what stops it now is plan mode alone.
  r6PlanEnter20(chat)
  expect(write('index.html')).toThrow(/^Plan mode is on: file changes are only allowed inside plan/)
  r6PlanLeave20(chat)
  expect(write('index.html')).not.toThrow()
})
