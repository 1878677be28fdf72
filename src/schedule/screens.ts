/*
 * Adds two rows to the settings, for reminders and for devices, each with a short text worked out
 * from present data. Importing it is enough to register them, while the screens themselves are
 * imported only when `load` is called.
 */
import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'
import { appNames } from '#rules/app-names'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'

addSettings({
  id: 'settings-reminders',
  panel: 'reminders163',
  row: 'remindersRow',
  back: 'remindersBack',
  title: appNames.reminders,
  about: 'What comes when',
  icon: 'bell',
  group: 'assistant',
  place: 4,
  value() {
    // Reminders that share `extra.set` count once, the others by their own `localId`: seven of one
    // set and a single one give "2 waiting".
    const open = schedulerMirrorRead20().filter(({ done, delivered }) => !done && !delivered)
    // A week of pills is one row there.
    const { size } = new Set(open.map(({ localId, extra }) => extra?.set ?? localId))
    return size > 0 ? `${size} waiting` : ''
  },
  words:
    'scheduler remind alarm timer notification push routine schedule time zone quiet hours rules when something happens',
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
  place: 4,
  value() {
    // One device or none reads the same; a number is shown from two on.
    const many = state.devices150.list.length
    return many > 1 ? `${many} devices` : 'This device only'
  },
  words: 'pair pairing code phone laptop computer tablet sync same chats another second contacts calendar unpair',
  load: () => import('#schedule/devices-screen'),
})
