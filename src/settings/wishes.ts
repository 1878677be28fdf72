import { exportSettings131 } from '#agents/settings-file'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { offerUndo } from '#kit/undo'
import { tellingOf, tongueOf } from '#rules/language/languages'
import { applyTextSize76, applyTheme76, themeNames } from '#settings/appearance'
import { storedTheme76, type Theme } from '#settings/theme'
import { says } from '#wishes/said'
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
  /** What the server keeps of chats that this device lacks. */
  kept: string
  nothingKept: string
  unreachable: string
}

const replies: Readonly<Record<string, Replies>> = {
  en: {
    look: (name) => `The look is ${name} now.`,
    larger: 'The text is larger now.',
    smaller: 'The text is smaller now.',
    where: 'You can change it in Settings → Appearance.',
    kept: 'Your server has chats that are missing here. Press “Restore” above, and they come back.',
    nothingKept: 'All that your server keeps for this device is here already.',
    unreachable: 'Your server can’t be reached just now. Try again in a moment.',
  },
  de: {
    look: (name) => `Jetzt ist „${name}“ eingestellt.`,
    larger: 'Die Schrift ist jetzt größer.',
    smaller: 'Die Schrift ist jetzt kleiner.',
    where: 'Ändern kannst du es in Settings → Appearance.',
    kept: 'Dein Server hat Chats, die hier fehlen. Drück oben auf „Restore“, dann kommen sie zurück.',
    nothingKept: 'Alles, was dein Server für dieses Gerät aufbewahrt, ist schon hier.',
    unreachable: 'Dein Server ist gerade nicht erreichbar. Versuch es gleich noch einmal.',
  },
  es: {
    look: (name) => `Ahora el aspecto es «${name}».`,
    larger: 'Ahora el texto es más grande.',
    smaller: 'Ahora el texto es más pequeño.',
    where: 'Puedes cambiarlo en Settings → Appearance.',
    kept: 'Tu servidor tiene chats que faltan aquí. Pulsa «Restore» arriba y vuelven.',
    nothingKept: 'Todo lo que tu servidor guarda para este dispositivo ya está aquí.',
    unreachable: 'Ahora no se puede acceder a tu servidor. Prueba de nuevo en un momento.',
  },
  fr: {
    look: (name) => `L'apparence est maintenant « ${name} ».`,
    larger: 'Le texte est plus grand maintenant.',
    smaller: 'Le texte est plus petit maintenant.',
    where: 'Tu peux la changer dans Settings → Appearance.',
    kept: 'Ton serveur a des chats qui manquent ici. Appuie sur « Restore » en haut, et ils reviennent.',
    nothingKept: 'Tout ce que ton serveur garde pour cet appareil est déjà ici.',
    unreachable: 'Ton serveur est injoignable pour le moment. Réessaie dans un instant.',
  },
  it: {
    look: (name) => `Ora l’aspetto è «${name}».`,
    larger: 'Ora il testo è più grande.',
    smaller: 'Ora il testo è più piccolo.',
    where: 'Puoi cambiarlo in Settings → Appearance.',
    kept: 'Il tuo server ha delle chat che qui mancano. Premi «Restore» in alto e tornano.',
    nothingKept: 'Tutto quello che il tuo server conserva per questo dispositivo è già qui.',
    unreachable: 'Il tuo server non è raggiungibile in questo momento. Riprova tra poco.',
  },
  pt: {
    look: (name) => `Agora a aparência é “${name}”.`,
    larger: 'Agora o texto está maior.',
    smaller: 'Agora o texto está menor.',
    where: 'Você pode mudar isso em Settings → Appearance.',
    kept: 'Seu servidor tem conversas que faltam aqui. Toque em “Restore” acima e elas voltam.',
    nothingKept: 'Tudo o que seu servidor guarda para este dispositivo já está aqui.',
    unreachable: 'Não foi possível acessar seu servidor agora. Tente de novo em instantes.',
  },
  zh: {
    look: (name) => `现在的外观是“${name}”。`,
    larger: '文字现在变大了。',
    smaller: '文字现在变小了。',
    where: '可以在 Settings → Appearance 中更改。',
    kept: '你的服务器上有这里缺少的聊天。点击上方的“Restore”就能恢复。',
    nothingKept: '服务器为这台设备保存的内容都已经在这里了。',
    unreachable: '现在连不上你的服务器。请稍后再试。',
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
  {
    name: 'restore',
    told: { what: 'chats that are missing in the app: the server may still have them' },
    offer: 'Look on your server',
    signs: ['restore chats', 'restore backup'],
    sure: ['= restore chats backup device sets backward'],
    isSure: (_, clause) => says(clause, 'chats'),
    // It only shows the offer.
    asks: true,
    async act(_, chat) {
      const words = repliesTo(saidIn(chat))
      const isOffered = await late.offerOnceMore?.()
      return isOffered ? words.kept : isOffered === false ? words.nothingKept : words.unreachable
    },
  },
]
