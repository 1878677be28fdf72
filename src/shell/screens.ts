/*
 * Puts two rows into the settings table as soon as it is imported: one opens the arrangement of
 * sections, the other installs the app.
 */
import { addSettings } from '#kit/settings-table'
import { canInstall, promptInstall93 } from '#shell/install'

addSettings(
  {
    id: 'settings-sections',
    title: 'Sections',
    about: 'What the bar leads to, and in which order',
    icon: 'list',
    under: 'appear',
    words: 'tabs rail bar navigation hide move order feed ideas goals library status',
    // Imported inside a function, so that filling the table doesn't load the screen as well.
    load: () => import('#shell/sections-screen'),
  },
  {
    id: 'installRow93',
    title: 'Install Vexora',
    about: 'Add Vexora to your home screen',
    icon: 'get-app',
    group: 'you',
    place: 6,
    words: 'app phone',
    isShown: canInstall,
    press: promptInstall93,
  },
)
