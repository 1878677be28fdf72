/*
 * Gives composeFileReply a turn with one failed file and no readable ones, and expects the reason
 * below the answer, after a blank line. The German row expects other words than the file's own
 * error, so that text isn't simply copied.
 */
import { expect, test } from 'vitest'
import type { Attachment } from '#files/attachment'
import type { AnsweringTurn } from '#talk/turn-record'
import { composeFileReply } from '#turn/file-reply'
import { savedChat } from '../../tests/support/saved-state'

const tooMany: Attachment = {
  name: 'lease.docx',
  status: 'error',
  error: 'Please attach at most 3 files.',
  isRefused: true,
}

test.each<[string, Attachment, string]>([
  ['What has changed?', tooMany, '**lease.docx** — ⚠ Please attach at most 3 files.'],
  [
    'Was hat sich in dem neuen Vertrag geändert?',
    tooMany,
    '**lease.docx** — ⚠ Mehr als 3 Dateien auf einmal gehen nicht.',
  ],
  ['What has changed?', { name: 'a.bin' }, '**a.bin** could not be read. If you can, send it in another format.'],
])('below an answer to “%s” stands why a file is missing in it', async (text, file, why) => {
  const answer = { role: 'assistant' as const, content: 'The rent.', ts: 1 }
  // Empty readable and figures keep both the layout and the figure check from running, so the loop
  // over failed files is what changes the answer.
  const turn: Partial<AnsweringTurn> = {
    ...{ chat: savedChat('a', [text, '']), text, answer, fileContext: '', toolContext: '', figures: '' },
    ...{ readable: [], failed: [file], generation: {} as AnsweringTurn['generation'] },
  }
  await composeFileReply(turn as AnsweringTurn)
  expect(answer.content).toContain(`The rent.\n\n${why}`)
})
