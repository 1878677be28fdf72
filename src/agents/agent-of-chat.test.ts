/*
 * Holds the rules by which a chat gets its agent, and through it a posture, a depth and a model.
 * The agents come from the shared state, which is made anew and filled with four own ones before
 * each test; the chats differ only in the fields that a test gives them.
 */
import { beforeEach, expect, test } from 'vitest'
import { r6ResolveModel20 } from '#agents/agent-model'
import { agent129, agentPosture129, agentRecord131, exploreDepth131, pickableAgents131 } from '#agents/agent-of-chat'
import { effectiveEffort129, effortLabel129 } from '#agents/built-in'
import { newChat } from '#chats/new-chat'
import type { Chat, TeamAgent } from '#core/records'
import { state } from '#core/state'
import { freshState } from '../../tests/support/fresh-state'

const chat = (more: Partial<Chat> = {}) => newChat('Chat', { id: 'a', ...more })

/**
 * Two values don't survive reading: the temperature of 2.5 becomes null and the 7.9 steps become
 * 7.
 */
const proofreader: TeamAgent = {
  id: 'agent129-1',
  name: 'Proofreader',
  description: 'Corrects my German letters.',
  model: 'gemini-2.5-flash',
  temperature: 2.5,
  steps: 7.9,
  depth: 'quick',
}

beforeEach(() => {
  freshState()
  // Of these, the first and the last can be picked: without a mode an agent counts as primary. The
  // last has no name and is listed as "Agent".
  state.teamAgents129 = [
    proofreader,
    { id: 'agent129-2', name: 'Behind', mode: 'subagent' },
    { id: 'agent129-3', name: 'Hidden', hidden: true },
    { id: 'agent129-4', model: 'gone-model' },
  ]
})

test('one can talk to the built-in agents and to the own ones that work for nobody else', () => {
  expect(pickableAgents131().map(({ name }) => name)).toEqual([
    ...['General', 'Plan', 'Explore', 'Build'],
    ...['Proofreader', 'Agent'],
  ])
  // Place 4 is the first behind the four built-in ones.
  expect(pickableAgents131()[4]).toMatchObject({ source: 'team', temperature: null, steps: 7, depth: 'quick' })
  // A subagent, a hidden agent, an unknown id and no id all end at General.
  expect(
    ['agent129-1', 'agent129-2', 'agent129-3', 'gone', null].map((id) => agent129(chat({ agent129: id }))),
  ).toEqual(['agent129-1', 'general', 'general', 'general', 'general'])
})

// A built-in agent speaks through its fixed posture, an own one through its description and depth.
// Empty parts are dropped before joining, so the standard depth leaves no space at the end.
test.each([
  [{}, ''],
  [{ agent129: 'plan' }, 'Before acting, lay out the plan first and wait for a go-ahead.'],
  [{ agent129: 'explore' }, 'Research and report what you find. Do not change or build anything.'],
  [
    { agent129: 'explore', exploreDepth131: 'quick' },
    'Research and report what you find. Do not change or build anything. Be quick: skim the top sources and report briefly.',
  ],
  [
    { agent129: 'agent129-1' },
    'In this chat you are the agent "Proofreader". Your task: Corrects my German letters. Be quick: skim the top sources and report briefly.',
  ],
])('with %j the model hears "%s"', (fields, posture) => {
  expect(agentPosture129(chat(fields))).toBe(posture)
})

test('a depth that another agent has left behind changes nothing', () => {
  const building = chat({ agent129: 'build', exploreDepth131: 'deep' })
  // exploreDepth131 reads the chat's field whoever answers; agentRecord131 takes it over for
  // Explore alone, so Build keeps its own empty depth.
  expect([agentRecord131(building).depth, exploreDepth131(building)]).toEqual(['', 'deep'])
})

// A model picked for the chat silences the agent's. One that isn't served counts as none, and no
// agent of a space steps in here.
test.each([
  [{ agent129: 'agent129-1' }, { via: 'hook', model: 'gemini-2.5-flash' }],
  [
    { agent129: 'agent129-1', model76: 'openai' },
    { via: 'none', model: '' },
  ],
  [{ agent129: 'agent129-4' }, { via: 'none', model: '' }],
  [{}, { via: 'none', model: '' }],
])('in a chat with %j the agent chooses %j', (fields, choice) => {
  expect(r6ResolveModel20(chat(fields))).toMatchObject(choice)
})

test('an unknown effort is none', () => {
  // The first gives an id, the other two a label, hence "off" beside "Off".
  expect([effectiveEffort129(chat({ effort129: 'medium' })), effortLabel129('max'), effortLabel129('medium')]).toEqual([
    'off',
    'Max',
    'Off',
  ])
})
