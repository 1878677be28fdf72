import { SELFCHAT_BACKEND_LABEL160, selfChatPlace160 } from '#agents/self-chat-place'
import { addSettings } from '#kit/settings-table'

addSettings({
  id: 'selfChat160',
  panel: 'selfchat163',
  back: 'selfChatBack160',
  title: 'Self Chat',
  about: 'Chats that live where you choose',
  icon: 'folder',
  group: 'stuff',
  place: 70,
  value() {
    const { on, backend, folderName } = selfChatPlace160()
    return on && backend ? folderName || SELFCHAT_BACKEND_LABEL160[backend] : 'Not set up'
  },
  words: 'folder copy mirror backup files markdown csv save',
  load: () => import('#agents/self-chat-screen'),
})
