/*
 * Fills the shared zipWorkspaces by hand and checks which guide a chat yields. The stubs hold just
 * the fields that the lookup reads.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Chat, Message } from '#core/records'
import { type ZipWorkspace, zipWorkspaces } from '#files/archives/zip'
import { guideTextForChat20 } from '#files/project-guide'

const sent = (zipKey: string) =>
  ({ role: 'user', content: '', files: [{ name: 'a.zip', zipKey }] }) as unknown as Message
const chat = (...keys: string[]) => ({ messages: keys.map(sent) }) as Chat
const holds = (key: string, files: Record<string, string>) =>
  zipWorkspaces.set(key, { files: new Map(Object.entries(files)) } as unknown as ZipWorkspace)

beforeEach(() => zipWorkspaces.clear())

test('a project says how it wants to be worked on, the first archive first', () => {
  // The blank AGENTS.md is passed over, and the order of archives outranks that of file names:
  // CONTRIBUTING.md in "one" wins over AGENTS.md in "two". The key "gone" has no workspace and is
  // skipped.
  holds('one', { 'CONTRIBUTING.md': 'Two spaces.', 'AGENTS.md': ' ' })
  holds('two', { 'AGENTS.md': 'Tabs.' })
  expect(guideTextForChat20(chat('gone', 'one', 'two'))).toBe('Two spaces.')
  expect(guideTextForChat20(chat('two', 'one'))).toBe('Tabs.')
  expect(guideTextForChat20(chat())).toBe('')
})
