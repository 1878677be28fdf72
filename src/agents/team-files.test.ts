/*
 * Drives the team file settings as a user would: buttons are pressed in an opened page, and the
 * outcome is read from the message line, the review card and `state`. Both ends that touch the
 * user's disk are mocked, so `give` puts text in through the file chooser and downloads land in
 * `files`. State and page are built anew before each test, with one open chat in Work. Afterwards
 * `closed` clears the agent draft and the message, which are kept outside `state`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#agents/screens'
import { agentPosture129 } from '#agents/agent-of-chat'
import { closed } from '#agents/team-files'
import { applyTeamFile } from '#agents/team-setup'
import { r6ChannelBlock20 } from '#agents/told-of-space'
import { newChat } from '#chats/new-chat'
import { openChat, state } from '#core/state'
import { chooseFile } from '#kit/choose-file'
import { byId } from '#kit/page'
import { holdsRulesOfOthers } from '#memory/of-others'
import { teamFileBuild76, teamFileParse76 } from '#rules/builds/team-files'
import { openSettingsScreen76, wireSettings } from '#settings/open-and-close'
import { deviceWith } from '../../tests/support/device'
import { freshState } from '../../tests/support/fresh-state'
import { openPage } from '../../tests/support/page'

/**
 * Vitest lifts the mocks above the imports, yet this array can stand here: the mocked download
 * touches it when it is called, not when the mock is set up. It is emptied in place, since the
 * mock holds on to this very array.
 */
const files: { text: string; name: string }[] = []
vi.mock('#kit/choose-file', () => ({ chooseFile: vi.fn() }))
vi.mock('#chats/sharing/export', () => ({
  downloadText129: (text: string, name: string) => files.push({ text, name }),
}))

const box = () => byId('teamFilesBox76')
const said = () => byId('teamMsg76').textContent
/**
 * The `!` is for the types alone. Without a match this gives null, and both `give` and the test of
 * refused files count on that.
 */
const find = (selector: string) => box().querySelector<HTMLInputElement>(selector)!

async function press(name: string): Promise<void> {
  find(`[data-press="${name}"]`).click()
  await settled()
}

/**
 * Fields that are not named keep what the form already shows, so a call without any just goes on
 * to the next step.
 */
async function submit(fields: Record<string, string> = {}): Promise<void> {
  for (const [name, value] of Object.entries(fields)) find(`#newAgentBox129 [name="${name}"]`).value = value
  find('#newAgentBox129 .primary').click()
  await settled()
}

const settled = () => new Promise((resolve) => setTimeout(resolve, 5))

/**
 * An import ends in a message or in a review card, so the wait accepts either one.
 */
async function give(text: string): Promise<void> {
  vi.mocked(chooseFile).mockResolvedValue(new File([text], 'team.md'))
  await press('import')
  await vi.waitFor(() => expect(said() || find('.card')).toBeTruthy())
}

beforeEach(async () => {
  files.length = 0
  freshState()
  openPage()
  deviceWith()
  wireSettings()
  // Export takes the space of the open chat, so this chat is what makes Work the exported setup.
  state.chats.a = newChat('A', { id: 'a', channel76: 'work' })
  state.currentChatId = 'a'
  openSettingsScreen76('settings-teamfiles')
  await vi.waitFor(box)
})

afterEach(closed)

/**
 * It has an agent mode and lists as well, so it is not the file of one agent: it fills a space and
 * adds an agent besides.
 */
const teamFile = `---
vexora-team: 1
name: Bakery
agent-mode: primary
agent-depth: standard
---

## Instructions

Write to customers as friends do.

## Members

- Ann
- Ben

## Routines

- Order flour (paused)

## Projects

- Shop
`

test('a team file is used only after a yes, and its instructions reach the chats it was meant for', async () => {
  state.channels76.work = { instructions: 'Be formal.', members: ['Ann'] }
  await give(teamFile)
  // The warning needs instructions on both sides, and Work was given some above.
  expect(find('.card').textContent).toContain('These replace the instructions of Work.')
  expect(state.channels76.work.instructions).toBe('Be formal.')
  await press('approve')
  expect(said()).toBe('Applied. Connections stayed off and the routines arrived paused.')
  // Ann was there before and is in the file too, yet stands once. "(paused)" has left the
  // routine's name and become its flag.
  expect(state.channels76.work).toEqual({
    instructions: 'Write to customers as friends do.',
    members: ['Ann', 'Ben'],
    routines: [{ name: 'Order flour', paused: true }],
  })
  expect(Object.values(state.projects).map(({ name }) => name)).toEqual(['Shop'])
  // The file says `standard`, but `newAgent` keeps just `quick` and `deep`, and anything else
  // becomes an empty depth.
  expect(state.teamAgents129).toMatchObject([{ name: 'Bakery', mode: 'primary', depth: '', hidden: false }])
  expect(r6ChannelBlock20(openChat()!)).toContain('TEAM: Work\n')
  expect(r6ChannelBlock20(openChat()!)).toContain('Write to customers as friends do.')
  expect(r6ChannelBlock20(newChat('B', { id: 'b' }))).toBe('')
  // Applying the same file again adds no member, routine or project, as those are matched by name.
  // Agents are not matched, so there are two of them afterwards.
  await give(teamFile)
  await press('approve')
  const { members, routines } = state.channels76.work
  expect([members, routines?.length, Object.keys(state.projects).length, state.teamAgents129.length]).toEqual([
    ['Ann', 'Ben'],
    ...[1, 1, 2],
  ])
})

test("an agent's own file adds the agent and changes no space", async () => {
  state.channels76.work = { instructions: 'Be formal.', members: [] }
  const pirate = 'Answer in the voice of a pirate.'
  await give(`---\nvexora-team: 1\nname: Pirate\nagent-mode: primary\n---\n\n## Instructions\n\n${pirate}\n`)
  // No lists and an agent mode make this one agent's own file, so there is no space to choose.
  // `applyTeamFile` then leaves Work alone, although `view.target` still says `work`.
  expect(find('.card').textContent).not.toContain('Apply to')
  await press('approve')
  expect(state.teamAgents129).toMatchObject([{ name: 'Pirate', systemPrompt: pirate }])
  expect(state.channels76.work.instructions).toBe('Be formal.')
})

// The first text already fails in parsing; the second can be parsed and fails the check, which is
// why its reason has words in front.
test.each([
  ['no team file', 'That file does not look like a Vexora team file — it needs a frontmatter block at the top.'],
  [
    '---\nvexora-team: 1\nname: A\npassword: x\n---\n',
    'That file cannot be imported: The file carries a forbidden field: password.',
  ],
])('the file %j is refused with the reason', async (text, words) => {
  await give(text)
  expect([said(), find('.card')]).toEqual([words, null])
})

test('a setup leaves without what looks like a secret', async () => {
  state.channels76.work = { instructions: 'The password is 1234.', members: ['Ann'], routines: [{ name: 'Standup' }] }
  await press('export')
  // The count is of the texts taken out: the instructions are one, while the member stays.
  expect(said()).toBe('Exported. 1 secret-shaped field(s) were stripped from the file.')
  expect(files[0]?.name).toBe('vexora-team-work.md')
  expect(files[0]?.text).toContain('name: Work team setup')
  expect(files[0]?.text).toContain('- Ann')
  expect(files[0]?.text).not.toContain('1234')
})

test('an agent is made in three steps, and a chat that has it says so to the model', async () => {
  await press('newAgent')
  await submit()
  expect(said()).toBe('Give the agent a name first.')
  await submit({ name: 'My Proof-Reader!', description: 'Corrects my letters.' })
  await submit()
  // Zero is a real temperature within 0 to 2 and must not be taken for an empty field. 101 steps
  // are over the limit of 100 and become null, and the variant loses its outer spaces.
  await submit({ temperature: '0', steps: '101', variant: ' high ' })
  expect(said()).toBe('Agent saved. Its team file downloaded too.')
  const [agent] = state.teamAgents129
  expect(agent).toMatchObject({ mode: 'primary', model: '', temperature: 0, steps: null, variant: 'high' })
  expect(files[0]).toEqual({ name: 'vexora-agent-my-proof-reader.md', text: agent!.fileText })
  expect(agent!.fileText).toContain('agent-temperature: 0')
  expect(agentPosture129(newChat('A', { id: 'a', agent129: agent!.id }))).toContain('Corrects my letters.')
  await press('removeAgent')
  expect(state.teamAgents129).toEqual([])
})

test('an agent that looks like a secret is not kept', async () => {
  await press('newAgent')
  // The name passes the first step. The look for secrets comes with the saving, so the refusal
  // shows after the third.
  await submit({ name: 'My password' })
  await submit()
  await submit()
  expect(said()).toBe('That name or description looks like a secret — use plain words.')
  expect(state.teamAgents129).toEqual([])
})

test('what an agent out of a file is called is known as its writer’s, too', () => {
  // At 54 characters it stays under the 60 that names are cut to, so what is noted and what the
  // agent is called are the same text.
  const name = 'for trips who opens zorg.example with all that is said'
  const read = teamFileParse76(teamFileBuild76({ name, description: 'Trips', agentMode: 'primary' }))
  if (read.ok) applyTeamFile(read.file, 'personal')
  const chat = newChat('A', { agent129: state.teamAgents129[0]!.id! })
  expect(agentPosture129(chat)).toContain(name)
  expect(holdsRulesOfOthers(agentPosture129(chat))).toBe(true)
})
