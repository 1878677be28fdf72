import { exportSettings131 } from '#agents/settings-file'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { offerUndo } from '#kit/undo'
import { tellingOf, tongueOf } from '#rules/language/languages'
import { applyTextSize76, applyTheme76, themeNames } from '#settings/appearance'
import { storedTheme76, type Theme } from '#settings/theme'
import type { Wish } from '#wishes/wish'

/** A model writes it in the language of the user at times. */
const looks: readonly [words: RegExp, theme: Theme][] = [
  [/dark|dunk|oscur|escur|scur|sombre|noir|night|nacht|noche|noturno|notte|nuit|深|暗|夜/i, 'dark'],
  [/light|bright|hell|clar|chiar|浅|亮/i, 'light'],
  [/system|auto|device|gerät/i, 'system'],
]

const lookIn = (words: string) => looks.find(([one]) => one.test(words))?.[1]

/** On the scale of the slider in Appearance, which ends at 100. */
const steps: readonly [words: RegExp, by: number][] = [
  [/larg|bigg|größ|gross|gröss|grand|más|大/i, 20],
  [/small|klein|pequeñ|petit|piccol|menor|menos|小/i, -20],
]

interface Replies {
  look: (name: string) => string
  larger: string
  smaller: string
  where: string
}

const replies: Readonly<Record<string, Replies>> = {
  en: {
    look: (name) => `The look is ${name} now.`,
    larger: 'The text is larger now.',
    smaller: 'The text is smaller now.',
    where: 'You can change it in Settings → Appearance.',
  },
  de: {
    look: (name) => `Jetzt ist „${name}“ eingestellt.`,
    larger: 'Die Schrift ist jetzt größer.',
    smaller: 'Die Schrift ist jetzt kleiner.',
    where: 'Ändern kannst du es in Settings → Appearance.',
  },
  es: {
    look: (name) => `Ahora el aspecto es «${name}».`,
    larger: 'Ahora el texto es más grande.',
    smaller: 'Ahora el texto es más pequeño.',
    where: 'Puedes cambiarlo en Settings → Appearance.',
  },
  fr: {
    look: (name) => `L'apparence est maintenant « ${name} ».`,
    larger: 'Le texte est plus grand maintenant.',
    smaller: 'Le texte est plus petit maintenant.',
    where: 'Tu peux la changer dans Settings → Appearance.',
  },
  it: {
    look: (name) => `Ora l’aspetto è «${name}».`,
    larger: 'Ora il testo è più grande.',
    smaller: 'Ora il testo è più piccolo.',
    where: 'Puoi cambiarlo in Settings → Appearance.',
  },
  pt: {
    look: (name) => `Agora a aparência é “${name}”.`,
    larger: 'Agora o texto está maior.',
    smaller: 'Agora o texto está menor.',
    where: 'Você pode mudar isso em Settings → Appearance.',
  },
  zh: {
    look: (name) => `现在的外观是“${name}”。`,
    larger: '文字现在变大了。',
    smaller: '文字现在变小了。',
    where: '可以在 Settings → Appearance 中更改。',
  },
}

/** In the language of the message that ordered it. */
const repliesTo = (said: string): Replies => replies[tongueOf(said)] ?? replies.en!

const saidIn = ({ messages }: Chat) => tellingOf('', messages)

function resizeText(by: number, said: string): string {
  const { larger, smaller, where } = repliesTo(said)
  const line = by > 0 ? larger : smaller
  const before = state.textSize76
  applyTextSize76(Math.min(100, Math.max(0, before + by)))
  offerUndo(line, () => applyTextSize76(before), { said })
  return `${line} ${where}`
}

export const wishes: Wish[] = [
  {
    name: 'look',
    told: { look: 'dark, light or system: how the app is to look. Or larger or smaller: its text' },
    offer: 'Change the look',
    signs: ['look'],
    sure: ['start look', 'look start', 'onto look'],
    // What is being built has a look of its own.
    isSure: ({ look = '' }, _, chat) => lookIn(look) !== undefined && !chat?.buildJob,
    act({ look = '' }, chat) {
      const said = saidIn(chat)
      const words = repliesTo(said)
      const [before, theme] = [storedTheme76(), lookIn(look)]
      const step = steps.find(([one]) => one.test(look))?.[1]
      if (!theme && step) return resizeText(step, said)
      if (!theme) return 'I can look dark, light, or as your device does. Which shall it be?'
      applyTheme76(theme)
      const line = words.look(themeNames[theme])
      offerUndo(line, () => applyTheme76(before), { said })
      return `${line} ${words.where}`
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
