import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'

addSettings({
  id: 'settings-memory',
  title: 'Memory',
  about: 'What Vexora remembers about you',
  icon: 'memory',
  group: 'stuff',
  place: 1,
  value() {
    const count = state.facts.length
    return count > 0 ? `${count} ${count === 1 ? 'fact' : 'facts'}` : ''
  },
  words: 'facts notes forget delete remember import export activity recap',
  load: () => import('#memory/memory-screen'),
})
