import { SELFCHAT_BACKEND_LABEL160, selfChatPlace160 } from '#agents/self-chat-place'
import { addSettings } from '#kit/settings-table'
import { appNames } from '#rules/app-names'

addSettings({
  id: 'selfChat160',
  panel: 'selfchat163',
  back: 'selfChatBack160',
  title: appNames.chatCopies,
  about: 'Each chat also as a file, where you choose',
  icon: 'folder',
  under: 'settings-advanced',
  value() {
    const { on, backend, folderName } = selfChatPlace160()
    return on && backend ? folderName || SELFCHAT_BACKEND_LABEL160[backend] : 'Not set up'
  },
  words: 'folder copy mirror backup files markdown csv save',
  load: () => import('#agents/self-chat-screen'),
})
