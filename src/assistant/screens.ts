import { answererOf, choosingFor } from '#assistant/chat-model'
import { isWide } from '#kit/media'
import { addSettings } from '#kit/settings-table'

addSettings(
  {
    id: 'custom',
    panel: 'custom',
    title: 'Customize Vexora',
    icon: 'edit',
    group: 'assistant',
    place: 1,
    words: 'instructions persona tone style work personal members',
    // A phone leads to each of the two spaces by a row of its own.
    isShown: isWide,
    load: () => import('#assistant/customize-screen'),
  },
  {
    id: 'settings-models',
    panel: 'models',
    title: 'Models',
    about: 'Which language model answers',
    icon: 'model',
    group: 'connections',
    place: 1,
    value: () => answererOf(choosingFor()).name,
    words: 'connect address key endpoint server language llm custom own picker preferred brain',
    load: () => import('#assistant/models-screen'),
  },
  {
    id: 'settings-teamfiles',
    row: 'teamFilesRow',
    back: 'teamFilesBack',
    panel: 'teamfiles',
    title: 'Team files',
    about: 'Agents, and a whole setup in one file',
    icon: 'file',
    group: 'assistant',
    place: 20,
    words: 'agent import export share subagent routines',
    load: () => import('#assistant/team-files'),
  },
  {
    id: 'settings-apipublic162',
    row: 'apiPublicRow162',
    panel: 'apipublic',
    title: 'Public API',
    about: 'Use Vexora from your own apps and agents',
    icon: 'code',
    group: 'connections',
    place: 40,
    words: 'key program curl agent developer opencode',
    load: () => import('#assistant/public-keys'),
  },
  {
    id: 'settings-custom-model',
    panel: 'custommodels',
    back: 'customModelBack85',
    title: 'Custom model',
    icon: 'key',
    under: 'settings-models',
    load: () => import('#assistant/custom-model'),
  },
)
