import { expect, test, vi } from 'vitest'
import { state } from '#core/state'
import { downloadText } from '#files/downloads'
import { wishes } from '#settings/wishes'
import { read } from '#wishes/read'
import { freshState } from '../../tests/support/fresh-state'
import { savedChat } from '../../tests/support/saved-state'

vi.mock('#files/downloads')

const ordered = (text: string) => read(text).sure.map(({ wish }) => wish.name)

test.each([
  'Restore my old chats',
  'Can you bring back my old chats?',
  'Please restore my old chats from the server',
  'Stell meine alten Chats wieder her',
  'Hol meine alten Chats zurück',
  'Kannst du meine alten Chats wiederherstellen?',
  'Restaure mes anciens chats',
  'Récupère mes anciennes conversations',
  'Restaura mis chats antiguos',
  'Recupera le mie vecchie chat',
  'Recupere minhas conversas antigas',
  '恢复我以前的聊天',
])('“%s” leads to what the server keeps', (text) => {
  expect(ordered(text)).toEqual(['restore'])
})

test.each([
  'How do I restore an old chair?',
  'Restore my old photos',
  "Don't restore my old chats",
  'Did you restore my old chats?',
  'Hol mich morgen um acht ab',
  'My old chats are gone, and I could restore them',
  'Récupère le fichier dans mes conversations avec Zoé',
])('“%s” does not', (text) => {
  expect(ordered(text)).not.toContain('restore')
})

test.each([
  ['Export this chat', 'this chat', 'vexora-chat-Soup.md'],
  ['Exporte cette discussion pour Anna', 'cette discussion', 'vexora-chat-Soup.md'],
  ['Back up all my chats', 'all chats', 'vexora-backup.json'],
  ['I get a new computer', 'everything', 'vexora-backup.json'],
])('“%s” hands over “%s” as %s', async (text, what, file) => {
  freshState()
  const chat = savedChat('a', [text], { title: 'Soup' })
  state.chats.a = chat
  await wishes.find(({ name }) => name === 'backup')!.act!({ what }, chat)
  expect(vi.mocked(downloadText).mock.lastCall![1]).toBe(file)
})
