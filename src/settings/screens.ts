import { state } from '#core/state'
import { save } from '#core/storage'
import { isWide } from '#kit/media'
import { notify20 } from '#kit/notices'
import { addSettings, isScreen, type SettingGroup, settingGroups, settingsIn } from '#kit/settings-table'
import { themeNames } from '#settings/appearance'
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
      const rows = (Object.keys(settingGroups) as SettingGroup[]).flatMap(settingsIn)
      return rows.flatMap((row) => (isScreen(row) ? [] : [row.title, row.words])).join(' ')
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
    id: 'translationLanguageRow76',
    title: 'Translation language',
    icon: 'translate',
    group: 'you',
    place: 5,
    choice: {
      options: [
        ['', 'Device language'],
        ['en', 'English'],
        ['sw', 'Swahili'],
        ['fr', 'French'],
        ['es', 'Spanish'],
        ['de', 'German'],
        ['zh', 'Chinese'],
        ['ja', 'Japanese'],
        ['ko', 'Korean'],
        ['ar', 'Arabic'],
        ['hi', 'Hindi'],
        ['pt', 'Portuguese'],
        ['it', 'Italian'],
        ['nl', 'Dutch'],
        ['ru', 'Russian'],
      ],
      get: () => state.translationLanguage76,
      set(code) {
        state.translationLanguage76 = code
        if (save()) notify20('action', 'Translation language updated.')
      },
    },
  },
)
