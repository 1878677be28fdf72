/*
 * Enters the assistant's screens in the settings table, as an effect of being imported. The code
 * of a screen is fetched only when its `load` is called. An entry with `under` hangs below the one
 * whose id it names, so a change to “settings-models” must reach its two children, and also
 * `wishes.ts`, which looks it up.
 */
import { answererOf, choosingFor } from '#assistant/chat-model'
import { addSettings } from '#kit/settings-table'
import { appNames } from '#rules/app-names'
import { keyServices } from '#rules/wire/model-services'

addSettings(
  {
    id: 'custom',
    panel: 'custom',
    title: appNames.answering,
    icon: 'edit',
    group: 'assistant',
    place: 1,
    words: 'assistant customize identity soul instructions persona personality tone style name work personal members',
    load: () => import('#assistant/customize-screen'),
  },
  {
    id: 'settings-models',
    panel: 'models',
    title: 'Models',
    about: 'Which language model answers',
    icon: 'model',
    group: 'assistant',
    place: 2,
    // A function, so the name is worked out at each asking and follows a change of model.
    value: () => answererOf(choosingFor()).name,
    words: `connect address api key endpoint server language llm custom own picker preferred brain ollama ${keyServices.join(' ')}`,
    load: () => import('#assistant/models-screen'),
  },
  {
    id: 'settings-apipublic162',
    row: 'apiPublicRow162',
    panel: 'apipublic',
    title: 'Public API',
    about: 'Use Vexora from your own apps and agents',
    icon: 'code',
    under: 'settings-advanced',
    words: 'key program curl agent developer opencode',
    // Brings the screen's style sheet along, since that module imports it.
    load: () => import('#assistant/public-keys'),
  },
  {
    id: 'settings-providers',
    title: 'Providers',
    icon: 'model',
    under: 'settings-models',
    load: () => import('#assistant/providers-pane'),
  },
  {
    id: 'settings-custom-model',
    panel: 'custommodels',
    back: 'customModelBack85',
    title: 'Custom model',
    about: 'One that you have a key or an address for, as of OpenAI',
    icon: 'key',
    under: 'settings-models',
    load: () => import('#assistant/custom-model'),
  },
)
