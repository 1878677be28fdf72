import { expect, test } from 'vitest'
import { read } from '#wishes/read'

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
