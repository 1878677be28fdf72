/*
 * Tests the download of the agent data by catching the blob that would reach the user and reading
 * its JSON back. downloadBlob is mocked, so each test decides whether the handover succeeds. The
 * first test fills the state with things that must and must not appear in the file, and the second
 * checks only the result of a failed handover.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import { state } from '#core/state'
import * as wholeChats from '#core/whole-chats'
import { downloadBlob } from '#files/downloads'
import { putReminder } from '#schedule/reminders-here'
import { downloadAgentData105 } from '#settings/backup/readable-copy'
import { setRule } from '#tools/permission-store'
import { freshState } from '../../../tests/support/fresh-state'

vi.mock('#files/downloads')

beforeEach(freshState)

test('the file holds what the assistant keeps, without temporary chats, contents of files or what is done', async () => {
  // The message enters the kept chat only when allChats runs, so an export that read the chats
  // before awaiting it would lack “Here”.
  const [kept, passing] = [newChat(), newChat()]
  passing.ephemeral = true
  const message = { role: 'assistant' as const, content: 'Here', ts: 1, pdfBlobUrl: 'blob:gone' }
  // Of many chats most are read only when they are needed.
  vi.spyOn(wholeChats, 'allChats').mockImplementation(async () => void kept.messages.push(message))
  state.chats = { [kept.id]: kept, [passing.id]: passing }
  state.vaultModels87 = [{ id: 'secret' }]
  for (const task of [{ text: 'Water' }, { text: 'Old', done: true }]) putReminder({ localId: task.text, ...task })
  // The listing carries the text along, and the export must pick out the known fields. There is no
  // ts here, and JSON leaves undefined out, so four keys remain.
  const file = { id: 'f', name: 'a.txt', type: 'text/plain', size: 3, text: 'all of it' }
  late.fileStore20 = { get: async () => null, listAll: async () => [file] }
  vi.mocked(downloadBlob).mockResolvedValue({ ok: true })
  setRule('session84', 'always')
  expect(await downloadAgentData105()).toBe(true)

  const [blob, name] = vi.mocked(downloadBlob).mock.lastCall as [Blob, string]
  const reader = new FileReader()
  reader.readAsText(blob)
  await new Promise((read) => reader.addEventListener('load', read))
  const text = reader.result as string
  const data = JSON.parse(text)
  expect([name, blob.type, text.startsWith('{\n  "exportedAt"')]).toEqual([
    ...['vexora-agent-data.json', 'application/json', true],
  ])
  // The listed files replace an empty list already in the object, so their key keeps its place
  // between notes and tasks.
  expect(Object.keys(data).join()).toBe(
    'exportedAt,version,chats,notes,files,tasks,goals,tracked,feed,ideas,meetings,courses,permissions',
  )
  expect(data.permissions.rules).toEqual({ session84: 'always' })
  expect(data.chats).toMatchObject([{ id: kept.id, messages: [{ content: 'Here' }] }])
  expect([data.files, data.tasks]).toEqual([
    [{ id: 'f', name: 'a.txt', type: 'text/plain', size: 3 }],
    [expect.objectContaining({ text: 'Water' })],
  ])
  expect(text).not.toMatch(/all of it|blob:gone|secret/)
})

test('a file that could not be handed over is no success', async () => {
  // The promise resolves here, so false comes from the ok field and not from the fallback for
  // errors that are thrown.
  vi.mocked(downloadBlob).mockResolvedValue({ ok: false, error: 'full' })
  expect(await downloadAgentData105()).toBe(false)
})
