import '#settings/controls'
import { isWide } from '#kit/media'
import { addSettings, allSettings, isScreen } from '#kit/settings-table'
import { themeNames } from '#settings/appearance'
import { displayName } from '#settings/display-name'
import { storedTheme76 } from '#settings/theme'

addSettings(
  {
    id: 'settings-general',
    panel: 'general',
    title: 'General',
    icon: 'settings',
    group: 'you',
    place: 2,
    // A phone has all rows in one list.
    isShown: isWide,
    get words() {
      return allSettings()
        .flatMap((row) => (isScreen(row) ? [] : [row.title, row.words]))
        .join(' ')
    },
    load: () => import('#settings/general-screen'),
  },
  {
    id: 'appear',
    panel: 'appear',
    row: 'appearanceRow',
    back: 'appearBack',
    title: 'Appearance',
    icon: 'appearance',
    group: 'you',
    place: 3,
    value: () => themeNames[storedTheme76()],
    valueId: 'appearanceVal',
    words: 'theme dark light colour color text size font',
    load: () => import('#settings/appearance-screen'),
  },
  {
    id: 'settings-profile',
    panel: 'profile',
    title: 'Profile',
    icon: 'user',
    group: 'you',
    place: 1,
    value: displayName,
    words: 'name',
    load: () => import('#settings/profile-screen'),
  },
  {
    id: 'settings-privacy161',
    panel: 'privacy',
    back: 'privacyBack161',
    title: 'Privacy',
    icon: 'lock',
    group: 'connections',
    place: 90,
    words: 'history sync data server',
    load: () => import('#settings/privacy-screen'),
  },
  {
    id: 'settings-limits163',
    panel: 'limits163',
    row: 'limitsRow163',
    back: 'limitsBack163',
    title: 'Limits',
    about: 'Daily usage, leg caps and browser time',
    icon: 'limits',
    group: 'connections',
    place: 80,
    words: 'usage tokens calls budget quota',
    load: () => import('#settings/limits-screen'),
  },
  {
    id: 'settings-about',
    panel: 'about',
    row: 'aboutRow',
    title: 'About Vexora',
    icon: 'info',
    group: 'about',
    place: 99,
    words: 'version',
    load: () => import('#settings/about-screen'),
  },
)
