/*
 * Checks which model a chat settles on, whether that model reads pictures, and how the stored
 * depth picks the chat's model. The tests share one open chat, made anew before each of them, in a
 * state where a project and a channel each name a model.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { chatModel68, effort68 } from '#models/effort'
import { pickedModel76, pickedModelReadsImages160 } from '#models/picked-model'
import { freshState } from '../../tests/support/fresh-state'
import { savedChat } from '../../tests/support/saved-state'

let chat: Chat

// `openChat` comes after the chat is stored and made current, since it reads both from the state.
beforeEach(() => {
  localStorage.clear()
  freshState()
  state.chats.A = savedChat('A', ['Hi'])
  state.currentChatId = 'A'
  chat = openChat()!
  state.projects.lakes = { id: 'lakes', name: 'Lakes', model76: 'openai' }
  state.channels76.work.model76 = 'gemini-2.5-flash'
})

// The chat's own model wins over the project's, and that over the channel's. "constructor" is a
// key that plain objects inherit, so it must not count as a project.
test.each([
  [{ model76: 'glm-4.5-flash', projectId: 'lakes' }, 'glm-4.5-flash'],
  [{ projectId: 'lakes', channel76: 'work' }, 'openai'],
  [{ projectId: 'constructor', channel76: 'work' }, 'gemini-2.5-flash'],
  [{ channel76: 'personal' }, ''],
  [{ model76: 'gone/away' }, ''],
  [{ model76: 'local:glm-4.5-flash' }, 'local:glm-4.5-flash'],
] as const)('a chat with %o has settled on "%s"', (fields, model) => {
  expect(pickedModel76(Object.assign(chat, fields))).toBe(model)
})

test.each([
  [null, true],
  ['custom', true],
  ['local:gemma3', true],
  ['z-ai/glm-5.3', false],
  ['qwen/qwen3.8-27b', true],
])('whether %s reads pictures: %s', (model, reads) => {
  chat.model76 = model
  expect(pickedModelReadsImages160()).toBe(reads)
})

// Only the exact word "deep" counts: a capital letter already means "fast".
test.each([
  ['deep', 'deep', 'openai'],
  ['Deep', 'fast', 'openai-fast'],
  ['', 'fast', 'openai-fast'],
])('the depth "%s" counts as %s', (stored, effort, model) => {
  localStorage.setItem('vexora_effort68', stored)
  expect([effort68(), chatModel68()]).toEqual([effort, model])
})
