import { tongueOf } from '#rules/language/languages'
import { begunLarge } from '#rules/text'

/** What is said about reminders again and again, in the languages in which they are understood without a model. */
interface Replies {
  reminded: (when: string, text: string) => string
  planned: (when: string, text: string) => string
  moved: (when: string, text: string) => string
  dropped: (text: string) => string
  /** The server doesn't answer, or has no room. */
  hereAlone: string
  /** Of what needs the page. */
  whileOpen: string
  /** For whoever sleeps, and hears no line in a chat. */
  silent: string
  /** The morning was taken, and this may have been meant. */
  evening: (hour: string) => string
}

const english: Replies = {
  reminded: (when, text) => `Done — I will remind you ${when}: ${text}`,
  planned: (when, text) => `Done — ${when}, I will do this: ${text}`,
  moved: (when, text) => `Done — I will remind you ${when} instead: ${text}`,
  dropped: (text) => `Dropped "${text}".`,
  hereAlone: "The server couldn't take it yet, so for now it is saved on this device alone.",
  whileOpen: 'It runs while Vexora is open, or as soon as you open it again.',
  silent: 'It comes as a line in the chat while Vexora is open, and makes no sound.',
  evening: (hour) => `If you meant the evening, say "make it ${hour}".`,
}

const replies: Readonly<Record<string, Replies>> = {
  en: english,
  de: {
    reminded: (when, text) => `Gut — ich erinnere dich ${when}: ${text}`,
    planned: (when, text) => `Gut — ${when} mache ich das: ${text}`,
    moved: (when, text) => `Gut — ich erinnere dich jetzt ${when}: ${text}`,
    dropped: (text) => `„${text}“ ist gestrichen.`,
    hereAlone: 'Der Server konnte es noch nicht speichern, darum weiß es vorerst nur dieses Gerät.',
    whileOpen: 'Das geschieht, während Vexora offen ist, oder sobald du es wieder öffnest.',
    silent: 'Es kommt als Zeile im Chat, während Vexora offen ist, und macht keinen Ton.',
    evening: (hour) => `Falls du abends meinst, sag „lieber um ${hour}“.`,
  },
  es: {
    reminded: (when, text) => `Hecho: te lo recuerdo ${when}: ${text}`,
    planned: (when, text) => `Hecho: ${when} haré esto: ${text}`,
    moved: (when, text) => `Hecho: ahora te lo recuerdo ${when}: ${text}`,
    dropped: (text) => `«${text}» está eliminado.`,
    hereAlone: 'El servidor aún no pudo guardarlo, así que por ahora solo lo sabe este dispositivo.',
    whileOpen: 'Ocurre mientras Vexora está abierta, o en cuanto la abras de nuevo.',
    silent: 'Llega como una línea en el chat mientras Vexora está abierta, sin sonido.',
    evening: (hour) => `Si querías decir por la tarde, di «mejor a las ${hour}».`,
  },
  fr: {
    reminded: (when, text) => `C'est noté : je te le rappelle ${when} : ${text}`,
    planned: (when, text) => `C'est noté : ${when}, je ferai ceci : ${text}`,
    moved: (when, text) => `C'est noté : je te le rappelle maintenant ${when} : ${text}`,
    dropped: (text) => `« ${text} » est supprimé.`,
    hereAlone: "Le serveur n'a pas encore pu l'enregistrer, donc pour l'instant seul cet appareil le sait.",
    whileOpen: "Cela se fait tant que Vexora est ouvert, ou dès que tu l'ouvres à nouveau.",
    silent: 'Cela vient comme une ligne dans le chat tant que Vexora est ouvert, sans aucun son.',
    evening: (hour) => `Si tu voulais dire le soir, dis « plutôt à ${hour} ».`,
  },
  zh: {
    reminded: (when, text) => `好的，我会在${when}提醒你：${text}`,
    planned: (when, text) => `好的，${when}我会做这件事：${text}`,
    moved: (when, text) => `好的，改为${when}提醒你：${text}`,
    dropped: (text) => `已取消“${text}”。`,
    hereAlone: '服务器还没能保存，所以暂时只保存在这台设备上。',
    whileOpen: 'Vexora 打开时就会进行，或者在你下次打开时进行。',
    silent: 'Vexora 打开时，它会作为一行文字出现在聊天里，没有声音。',
    evening: (hour) => `如果你指的是晚上，请说“改成${hour}”。`,
  },
}

/** In the language of what the user has said. */
export function repliesTo(said: string): Replies {
  return replies[tongueOf(said)] ?? english
}

/** As the end of a sentence. */
export function ended(text: string): string {
  return `${begunLarge(text)}${/[.!?…。！？]$/.test(text) ? '' : '.'}`
}
