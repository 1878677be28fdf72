import { addSettings } from '#kit/settings-table'

addSettings({
  id: 'settings-models',
  panel: 'models',
  title: 'Models',
  about: 'Which language model answers',
  icon: 'model',
  group: 'connections',
  place: 1,
  words: 'connect address key endpoint server language llm',
  load: () => import('#assistant/models-screen'),
})
