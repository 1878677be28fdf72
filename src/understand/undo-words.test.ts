import { expect, test } from 'vitest'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { noteUndo } from '#kit/undo'
import { buildUndoTurn, undoTurn } from '#understand/undo-words'
import { freshState } from '../../tests/support/fresh-state'

const behind = (last: Partial<Message>) => {
  freshState()
  const messages = [{ role: 'assistant', content: 'Done', ts: 1, ...last }] as Message[]
  return Object.assign(newChat(), { messages, buildJob: { files: { a: '1' } } })
}

test.each([
  'undo',
  'Undo that',
  'undo the last change',
  'Mach das rückgängig',
  'Mach die letzte Änderung rückgängig',
  '撤销',
])('right behind a build, “%s” takes it back', (text) => {
  expect(buildUndoTurn(text, behind({ buildDone: true }))).toEqual({ intent: 'undo' })
  expect(buildUndoTurn(text, behind({ ofBuild: true }))).toEqual({ intent: 'undo' })
  expect(buildUndoTurn(text, behind({ content: 'Undid the build — 1 file put back.' }))).toEqual({ intent: 'undo' })
  expect(buildUndoTurn(text, behind({ content: 'Milk is on your list.' }))).toBeNull()
})

test.each([
  ['Forget it', true],
  ['ok, forget it please', true],
  ['never mind', true],
  ['vergiss es', true],
  ['olvídalo', true],
  ['laisse tomber', true],
  ['lascia perdere', true],
  ['deixa pra lá', true],
  ['算了', true],
  ['stop', false],
  ['Forget it, Jake, it is Chinatown', false],
  ['Did you forget it?', false],
])('right behind a reminder, “%s” takes it back: %s', (text, isTaken) => {
  const taken = isTaken ? { intent: 'undo', takesBack: true } : null
  const chat = behind({ reminderId: 'tea' })
  noteUndo('“Tea” is planned', () => undefined)
  expect(undoTurn(text, chat)).toEqual(taken)
  expect(undoTurn(text, behind({ content: 'Milk is on your list.' }))).toBeNull()
})

test('what only speaks of undoing takes nothing back', () => {
  for (const text of ['How does undo work?', 'Add an undo button', 'I might undo the build later']) {
    expect(buildUndoTurn(text, behind({ buildDone: true }))).toBeNull()
  }
})
