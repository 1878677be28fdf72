/*
 * Adds two entries to the settings when it is imported. The screens themselves come by dynamic
 * imports, only once `load` is called.
 */
import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'
import { voicePreset76 } from '#voice/voices'

addSettings({
  id: 'voiceLib',
  panel: 'voice',
  title: 'Voice',
  about: 'Who reads to you',
  icon: 'speak',
  group: 'assistant',
  // A function, so that it names the voice picked at the time of the call.
  value: () => voicePreset76(state.voice76).name,
  words: 'voices read aloud speech speak sound speed language understand hear offline internet reminders',
  load: () => import('#voice/voices-screen'),
})

addSettings({
  id: 'podcast117',
  row: 'podcastRow117',
  title: 'Podcasts',
  about: 'Series · Episodes · Feed',
  icon: 'podcast',
  group: 'stuff',
  words: 'podcast episode series feed rss audio',
  load: () => import('#voice/podcast/screen'),
})
