import { addSettings } from '#kit/settings-table'
import { schedulerMirrorRead20 } from '#schedule/mirror'

addSettings({
  id: 'settings-reminders',
  panel: 'reminders163',
  row: 'remindersRow',
  back: 'remindersBack',
  title: 'Scheduler & reminders',
  about: 'What fires when',
  icon: 'bell',
  group: 'stuff',
  place: 4,
  value() {
    const open = schedulerMirrorRead20().filter(({ done, delivered }) => !done && !delivered).length
    return open > 0 ? `${open} waiting` : ''
  },
  words: 'remind alarm timer notification push routine schedule time zone',
  load: () => import('#schedule/reminders-screen'),
})
