/*
 * Checks how the agent of a chat shapes what happens there: questions and their answers, usage
 * lines of skills, permissions, instructions, plan mode, and the steps, cap and ignored files of a
 * build. The tests share one chat that is answered by the agent with the id 'own'. That agent
 * exists only once a test puts it into the state, so tests that don't do so run with an id that
 * leads to no agent of the team.
 */
import { beforeEach, expect, test } from 'vitest'
import { r6AgentSystem20 } from '#agents/instructions'
import { r6AskQuestion20, readAnswer } from '#agents/questions'
import { forgetPlanLeft20, r6PlanText20 } from '#agents/runtime-state'
import { r6SkillCommandDoc20, r6SkillUsage20 } from '#agents/skill-docs'
import { r6MergedDecision131 } from '#agents/who-may-what'
import { r6HooksFor20 } from '#builder/job/hooks'
import type { BuildJob } from '#builder/job/job-record'
import { agentSteps131, stepCap131, windDownBuild131 } from '#builder/job/step-limit'
import { r6PlanEnter20, r6PlanLeave20 } from '#builder/plan/enter-plan-mode'
import { isIgnored131, readIgnore131 } from '#builder/write/ignored-files'
import { r6StepContext20 } from '#builder/write/step-context'
import { newChat } from '#chats/new-chat'
import type { Chat, PermissionRule, TeamAgent } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../tests/support/fresh-state'

let chat: Chat

// The state is one object for the whole app, so it is made anew first; a chat put in before that
// would belong to the former state.
beforeEach(() => {
  freshState()
  chat = newChat('A', { id: 'a', agent129: 'own' })
  state.chats.a = chat
  state.currentChatId = 'a'
})

/**
 * Replaces the whole list, so a second call also drops what the first one set: agent({}) leaves an
 * agent without instructions, rules or steps.
 */
const agent = (more: Partial<TeamAgent>) => {
  state.teamAgents129 = [{ id: 'own', name: 'Ann', ...more } as TeamAgent]
}

// A number picks an option by its place, and a label may stand within a longer sentence. '4' lies
// past the options and is taken as typed. Only the bare word 'skip', whatever its case and the
// spaces around it, or an empty text dismisses the question; undefined stands for that here.
test.each([
  ['2', 'guide'],
  ['Short summary (Recommended)', 'summary'],
  ['I would like some working code', 'code'],
  ['4', '4'],
  ['A poem', 'A poem'],
  ['skip the intro', 'skip the intro'],
  [' Skip ', undefined],
  ['', undefined],
])('"%s" answers a question with %s', (text, value) => {
  const question = r6AskQuestion20(chat, 'What do you want?')
  expect(chat.r6PendingQuestion20).toBe(question)
  expect(readAnswer(question, text)).toMatchObject(value ? { dismissed: false, value } : { dismissed: true })
})

// A text is split at its commas only if the parts match options. 'A poem, a song' matches none and
// stays one answer, comma included.
test('several answers are picked by number and by name, or else taken as they are', () => {
  const question = r6AskQuestion20(chat, 'What?', { multiple: true })
  expect(readAnswer(question, '1, Working code').values).toEqual(['summary', 'code'])
  expect(readAnswer(question, 'A poem, a song')).toMatchObject({ value: 'A poem, a song' })
})

// A usage text that is handed in wins. With an empty one the line is put together from the skill's
// description and the placeholders of its template, in their order.
test('a skill tells how it is called', () => {
  expect(r6SkillUsage20('write-file', 'Say which.')).toBe('Say which.')
  r6SkillCommandDoc20('write-file', 'Write a file.', 'Write it.\n\n{{path}}\n{{content}}')
  expect(r6SkillUsage20('write-file', '')).toBe('Write a file. Usage: /write-file {{path}} {{content}}')
})

const rule = (action: string, resource: string, effect: string) =>
  ({ action, resource, effect }) as never as PermissionRule

// The third part of a question is the chat's id. Without it the agent's 'allow' no longer counts
// and the answer falls back to 'ask', while its 'deny' still holds. A rule of the user outranks
// the agent's, even where it is stricter. The pattern 'vault:*' covers 'vault:shop.example' but
// not the bare 'vault'.
test.each<
  [of: string, agents: PermissionRule[], users: PermissionRule[], ask: [string, string, string?], effect: string]
>([
  ['no rule', [], [], ['tavily', 'tavily', 'a'], 'ask'],
  ['its agent', [rule('tavily', '*', 'allow')], [], ['tavily', 'tavily', 'a'], 'allow'],
  ['the agent of another chat', [rule('tavily', '*', 'allow')], [], ['tavily', 'tavily'], 'ask'],
  ['an agent that forbids', [rule('tavily', '*', 'deny')], [], ['tavily', 'tavily'], 'deny'],
  ['the user above it', [rule('tavily', '*', 'allow')], [rule('*', '*', 'ask')], ['tavily', 'tavily', 'a'], 'ask'],
  ['every site', [], [rule('vault', 'vault:*', 'deny')], ['vault', 'vault:shop.example', 'a'], 'deny'],
  ['no site', [], [rule('vault', 'vault:*', 'deny')], ['vault', 'vault', 'a'], 'ask'],
])('a share is decided by %s', (_, agents, users, ask, effect) => {
  agent({ permissions: agents })
  state.r6PermRules20 = users
  expect(r6MergedDecision131(...ask).effect).toBe(effect)
})

// An empty string means that there are instructions but the space has already told the same ones;
// null means that there are none at all. The space's text has to match exactly, apart from blanks
// around the agent's own.
test('what the user has told an agent reaches the model, once', () => {
  agent({ systemPrompt: 'Answer in rhymes.' })
  expect(r6AgentSystem20(chat)).toContain('Answer in rhymes.')
  state.channels76.personal = { instructions: 'Answer in rhymes.', members: [] }
  expect(r6AgentSystem20(chat)).toBe('')
  agent({})
  expect(r6AgentSystem20(chat)).toBeNull()
})

test('while a plan is discussed, only its own files change, and the model knows', async () => {
  const isVetoed = async (tool: string, path: string) =>
    (await r6HooksFor20().trigger('tool', 'execute.before', { tool, path, chatId: 'a' })).vetoed
  // Before plan mode nothing is vetoed, and leaving a mode that was never entered gives null and
  // puts down no note.
  expect([await isVetoed('write-file', 'a.js'), r6PlanLeave20(chat), r6PlanText20(chat)]).toEqual([false, null, null])
  r6PlanEnter20(chat)
  expect(r6PlanText20(chat)).toMatchObject({ once: false })
  // The second path begins with plan/ but leads out of it again, so the folder must be judged
  // after the dots are resolved.
  expect([await isVetoed('write-file', 'a.js'), await isVetoed('write-file', 'plan/../a.js')]).toEqual([true, true])
  expect([await isVetoed('write-file', 'plan/a.md'), await isVetoed('run-script', '')]).toEqual([false, false])
  r6PlanLeave20(chat)
  // The note that plan mode is over stays until it is forgotten, which is done once an answer has
  // come. Forgetting drops only notes with once set, so it can't end a plan that is still being
  // discussed.
  expect(r6PlanText20(chat)).toMatchObject({ once: true })
  forgetPlanLeft20(chat)
  expect(r6PlanText20(chat)).toBeNull()
})

// The job starts out empty: the hook itself has to create the activity list on the object that it
// is given.
test('a build that is handed over notes that it has settled', async () => {
  const job: BuildJob = {}
  await r6HooksFor20().trigger('session', 'settled', { job, outcome: 'done', chatId: 'a' })
  expect(job.activity).toMatchObject([{ icon: '·', text: 'Settled — done' }])
})

test('a step of a build knows the setup of its space as it stands now', () => {
  chat.channel76 = 'work'
  // Twelve routines go in but eleven files come out: team.md and the first ten, r0 to r9. Paused
  // ones count like the others.
  const routines = Array.from({ length: 12 }, (_, at) => ({ name: `r${at}`, paused: true }))
  state.channels76.work = { instructions: ' Be brief. ', members: [], routines }
  const { teamFiles, teamInstructions } = r6StepContext20(chat, 3)
  expect([teamFiles.length, teamFiles[0], teamFiles.at(-1), teamInstructions]).toEqual([
    ...[11, 'team.md', 'routines/r9'],
    'Be brief.',
  ])
  // A routine without a name gets no file. The space is changed between two steps of the same
  // chat, and the second step must see the new setup.
  state.channels76.work = { instructions: '', members: [], routines: [{ name: '' }] }
  state.projects.p = { id: 'p', name: 'Shop' } as never
  expect(r6StepContext20(chat, 4)).toMatchObject({ step: 4, teamFiles: ['team.md', 'projects/Shop'] })
})

// With no words from the model the text is made from the job: a.js counts as done because it has
// an entry in files, even an empty one, and b.js has none. Words from the model are trimmed, used
// instead and kept on the job.
test('a run at its cap says what is done and what is left, though no model has a word on it', async () => {
  const job = { manifest: [{ path: 'a.js' }, { path: 'b.js' }], files: { 'a.js': '' } }
  expect(await windDownBuild131(chat, job, async () => '')).toMatch(/Done: a\.js\. Still left: b\.js\. Next: Say retry/)
  expect(await windDownBuild131(chat, job, async () => ' Half done. ')).toBe('Half done.')
  expect(job).toMatchObject({ windDownText131: 'Half done.' })
  // No agent has been put into the state yet, so there is no limit of its own and the cap is 100.
  // A limit of 0 is raised to 1.
  expect([agentSteps131(chat), stepCap131(chat)]).toEqual([null, 100])
  agent({ steps: 0 })
  expect(stepCap131(chat)).toBe(1)
})

const patterns = readIgnore131({ files: { '.gitignore': '# logs\r\n*.log\r\n!keep.log\r\n/dist\r\nbuild/*.txt\r\n' } })
test.each([
  ['node_modules/a', true],
  ['./node_modules/a', true],
  ['src/node_modules/a', false],
  ['logs/keep.log', true],
  ['dist/x', true],
  ['distribution', false],
  ['build/a.txt', true],
  ['build/sub/a.txt', false],
  ['', false],
])('%s is ignored: %s', (path, isIgnored) => {
  expect(isIgnored131(path, patterns)).toBe(isIgnored)
})
