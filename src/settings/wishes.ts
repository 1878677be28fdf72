import { exportSettings131 } from '#agents/settings-file'
import { offerUndo } from '#kit/undo'
import { applyTheme76, themeNames } from '#settings/appearance'
import { storedTheme76, type Theme } from '#settings/theme'
import type { Wish } from '#wishes/wish'

/** A model writes it in the language of the user at times. */
const looks: readonly [words: RegExp, theme: Theme][] = [
  [/dark|dunk|oscur|escur|scur|sombre|noir|night|nacht|noche|noturno|notte|nuit|深|暗|夜/i, 'dark'],
  [/light|bright|hell|clar|chiar|浅|亮/i, 'light'],
  [/system|auto|device|gerät/i, 'system'],
]

const lookIn = (words: string) => looks.find(([one]) => one.test(words))?.[1]

export const wishes: Wish[] = [
  {
    name: 'look',
    told: { look: 'dark, light or system: how the app is to look' },
    offer: 'Change the look',
    signs: ['look'],
    sure: ['start look', 'look start', 'onto look'],
    // What is being built has a look of its own.
    isSure: ({ look = '' }, _, chat) => lookIn(look) !== undefined && !chat?.buildJob,
    act({ look = '' }) {
      const [before, theme] = [storedTheme76(), lookIn(look)]
      if (!theme) return 'I can look dark, light, or as your device does. Which shall it be?'
      applyTheme76(theme)
      offerUndo(`The look is ${themeNames[theme]}`, () => applyTheme76(before))
      return `The look is ${themeNames[theme]} now. You can change it in Settings → Appearance.`
    },
  },
  {
    name: 'backup',
    told: { what: 'what to hand over as a file: all chats, or everything' },
    signs: ['backup'],
    // Nothing is lost by a file too many.
    reads: () => true,
    act: async () =>
      (await exportSettings131())
        ? 'Everything is in the file vexora-backup.json, chats and files too. Keep it safe and outside this device: it holds your private conversations. Any other device takes it in under Settings.'
        : 'The backup could not be made.',
  },
]
