import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'
import { schedulerMirrorRead20 } from '#schedule/mirror'

addSettings({
  id: 'settings-reminders',
  panel: 'reminders163',
  row: 'remindersRow',
  back: 'remindersBack',
  title: 'Scheduler & reminders',
  about: 'What comes when',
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

addSettings({
  id: 'settings-devices150',
  panel: 'devices163',
  back: 'devicesBack150',
  title: 'Devices',
  about: 'Your phone, laptop and desktop Chrome',
  icon: 'get-app',
  group: 'connections',
  place: 6,
  value() {
    const many = state.devices150.list.length
    return many > 1 ? `${many} devices` : 'This device only'
  },
  words: 'pair pairing code phone laptop sync contacts calendar unpair',
  load: () => import('#schedule/devices-screen'),
})
