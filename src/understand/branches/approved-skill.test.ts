/*
 * Checks how a typed yes, a renewed question and a no settle a skill that waits in a chat for
 * approval. Each test calls ask() first, which sets the waiting skill and its question together,
 * then calls the command functions directly. What counts afterwards is what reached the mocked
 * runner and what is still left waiting in the chat.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ensureConversationState20, transitionConversationState20 } from '#builder/conversation'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import type { Asked } from '#talk/given-to-branches'
import { skillKey } from '#tools/skill-names'
import { answerCommand, declineCommand, renewCommand } from '#understand/branches/commands'
import { freshState } from '../../../tests/support/fresh-state'

let chat: Chat
const runSkill20 = vi.fn(async () => ({ handled: true }))
const approve = (text = 'yes') => answerCommand({ chat, text } as Asked)

/**
 * One time goes to both the skill and its message, so an earlier value ages the two alike. The
 * hash made by skillKey ties the question to this skill.
 */
function ask(at = Date.now()): void {
  const skill = { name: 'run-script', argsText: 'node x.js', at }
  chat.pendingSkill20 = skill
  chat.messages.push({ role: 'assistant', content: 'May I?', ts: at, commandAsk: { hash: skillKey(skill) } })
}

beforeEach(() => {
  freshState()
  chat = newChat('Tools')
  state.chats[chat.id] = chat
  runSkill20.mockClear()
  late.runSkill20 = runSkill20
})

test('a yes means the skill that has asked last, once, and nothing waits behind it', async () => {
  const older = {
    command: 'rm a',
    cwd: '',
    project: '',
    target: 'shell',
    env: '',
    hash: 'h',
    purpose: '',
    jobId: null,
  }
  // This command is 5 ms older than the skill and valid for another 90 seconds, so it loses by its
  // age and not because it has run out.
  transitionConversationState20(chat, {
    pendingTerminal20: { ...older, createdAt: Date.now() - 5, expiresAt: Date.now() + 90_000 },
  })
  ask()
  await approve()
  expect(runSkill20.mock.calls).toEqual([['run-script', 'node x.js', chat, { isApproved: true }]])
  expect([chat.pendingSkill20, ensureConversationState20(chat).pendingTerminal20]).toEqual([null, null])
  expect(chat.messages[0]?.commandAsk?.answer).toBe('yes')
  // The first yes has emptied both places, so a second one finds nothing to run and the count
  // stays at one.
  await approve()
  expect(runSkill20).toHaveBeenCalledTimes(1)
})

test('a yes that comes days later runs nothing, while a press on the button always means what stands there', async () => {
  // An age of 91 seconds is already too much for a typed yes.
  ask(Date.now() - 91_000)
  await approve()
  expect(chat.messages.at(-1)?.content).toMatch(/^That approval has expired/)
  expect([runSkill20.mock.calls.length, chat.pendingSkill20]).toEqual([0, null])

  ask(Date.now() - 91_000)
  // The question is just as old as the one before, but renewing it lets the following yes run the
  // skill.
  expect(renewCommand(chat, chat.messages.at(-1)!)).toBe(true)
  await approve()
  expect(runSkill20).toHaveBeenCalledTimes(1)

  ask()
  declineCommand(chat, chat.messages.at(-1)!)
  expect([chat.pendingSkill20, chat.messages.at(-1)?.commandAsk?.answer]).toEqual([null, 'no'])
})
