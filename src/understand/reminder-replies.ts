/*
 * Holds the fixed lines about reminders in seven languages and picks the set that fits what the
 * user wrote. `Replies` is the shape that each language fills, with finished text or with
 * functions that put a time, an hour or the reminder's words into a sentence. `repliesTo` hands
 * out one whole set, so that lines taken from it share a language, and `ended` gives a sentence
 * its stop where it has none. No clock or reminder is read here: times and texts arrive already
 * worded.
 */
import { tongueOf } from '#rules/language/languages'
import { begunLarge } from '#rules/text'

/** What is said about reminders again and again, in the languages in which they are understood without a model. */
interface Replies {
  /**
   * `when` must come as a phrase in the same language, with the preposition it needs, since the
   * sentences are written around it as it stands.
   */
  reminded: (when: string, text: string) => string
  planned: (when: string, text: string) => string
  moved: (when: string, text: string) => string
  dropped: (text: string) => string
  halted: string
  resumed: string
  running: string
  /** What is asked when something is missing, or can't be. */
  passed: string
  when: string
  /**
   * The user's own words are repeated inside a sample sentence, which shows how a time and a task
   * go together in one message.
   */
  whenEach: (text: string) => string
  ofWhat: string
  noSeconds: string
  /** The server doesn't answer, or has no room. */
  hereAlone: string
  /** Of what needs the page. */
  whileOpen: string
  /** For whoever sleeps, and hears no line in a chat. */
  silent: string
  /** The morning was taken, and this may have been meant. */
  evening: (hour: string) => string
  /** Of the list of all that is to come. */
  today: string
  later: string
  /**
   * For a list that is empty as a whole. `noneThen` speaks of one stretch of time, while other
   * reminders may well be saved.
   */
  none: string
  noneThen: string
  /**
   * Like `noTime` a short label and no sentence, hence without a stop and, where the script has
   * them, in small letters.
   */
  paused: string
  noTime: string
  /**
   * Keyed by the kind of a reminder. The type accepts whatever keys it is given, so the compiler
   * doesn't notice a kind left out of one language, and an unknown one reads as undefined at run
   * time. Keep the same keys in each set.
   */
  kinds: Readonly<Record<string, string>>
}

/**
 * Has a name of its own because `repliesTo` falls back on it when a language has no set.
 */
const english: Replies = {
  reminded: (when, text) => `Done — I will remind you ${when}: ${text}`,
  planned: (when, text) => `Done — ${when}, I will do this: ${text}`,
  moved: (when, text) => `Done — I will remind you ${when} instead: ${text}`,
  dropped: (text) => `Dropped "${text}".`,
  halted: 'Paused — it will not run until you resume it.',
  resumed: 'Resumed — it will run on its schedule again.',
  running: 'Running it now.',
  passed: 'That moment has already passed — tell me a time in the future and I will remind you then.',
  when: 'I need a time for that reminder — when should I remind you?',
  // “read me the news” comes back as “every day at 7: read me the news”. Users will copy this
  // pattern, so a change to it changes what they type.
  whenEach: (text) => `When should I do that? Say it as in “every day at 7: ${text}”.`,
  ofWhat: 'What shall I remind you of?',
  noSeconds: 'I can time whole minutes, and no seconds — how many minutes shall it be?',
  hereAlone: "The server couldn't take it yet, so for now it is saved on this device alone.",
  whileOpen: 'It runs while Vexora is open, or as soon as you open it again.',
  silent: 'It comes as a line in the chat while Vexora is open, and makes no sound.',
  // `hour` lands inside a phrase that the user may send back word for word, such as “make it 7
  // pm”.
  evening: (hour) => `If you meant the evening, say "make it ${hour}".`,
  today: 'Today',
  later: 'Later',
  none: 'You have no reminders saved yet.',
  noneThen: 'No reminder comes then.',
  paused: 'paused',
  noTime: 'no time set',
  kinds: {
    reminder: 'reminder',
    commitment: 'commitment',
    task: 'routine',
    watch: 'watched page',
    reply: 'sent by itself',
  },
}

/**
 * A new language needs the key that `tongueOf` gives for it and a value for each field of
 * `Replies`; the compiler names the fields left out, but can't tell whether the key is right.
 */
const replies: Readonly<Record<string, Replies>> = {
  en: english,
  de: {
    // This set says “du” to the user throughout, and a new line has to keep to that.
    reminded: (when, text) => `Gut — ich erinnere dich ${when}: ${text}`,
    // German wants the verb straight after the time, so no comma follows as it does in English:
    // “Gut — morgen um 8 mache ich das: …”.
    planned: (when, text) => `Gut — ${when} mache ich das: ${text}`,
    moved: (when, text) => `Gut — ich erinnere dich jetzt ${when}: ${text}`,
    dropped: (text) => `„${text}“ ist gestrichen.`,
    halted: 'Pausiert: Es kommt erst wieder, wenn du es fortsetzt.',
    resumed: 'Es kommt wieder zu seinen Zeiten.',
    running: 'Ich mache es jetzt.',
    passed: 'Dieser Zeitpunkt ist schon vorbei — nenn mir einen, der noch kommt, dann erinnere ich dich.',
    when: 'Wann soll ich dich daran erinnern?',
    whenEach: (text) => `Wann soll ich das tun? Sag es zum Beispiel so: „jeden Tag um 7: ${text}“.`,
    ofWhat: 'Woran soll ich dich erinnern?',
    noSeconds: 'Ich kann nur ganze Minuten abwarten, keine Sekunden — wie viele Minuten sollen es sein?',
    hereAlone: 'Der Server konnte es noch nicht speichern, darum weiß es vorerst nur dieses Gerät.',
    whileOpen: 'Das geschieht, während Vexora offen ist, oder sobald du es wieder öffnest.',
    silent: 'Es kommt als Zeile im Chat, während Vexora offen ist, und macht keinen Ton.',
    // “um” belongs to the line, so `hour` has to come bare: “19 Uhr” gives “lieber um 19 Uhr”,
    // while “um 19 Uhr” would double the word.
    evening: (hour) => `Falls du abends meinst, sag „lieber um ${hour}“.`,
    today: 'Heute',
    later: 'Später',
    none: 'Du hast noch keine Erinnerungen.',
    noneThen: 'Dann kommt keine Erinnerung.',
    paused: 'pausiert',
    noTime: 'ohne Zeit',
    kinds: {
      reminder: 'Erinnerung',
      commitment: 'Zusage',
      task: 'Routine',
      watch: 'beobachtete Seite',
      reply: 'geht von selbst raus',
    },
  },
  es: {
    // The time sits between two colons, the first in place of the English dash: “Hecho: te lo
    // recuerdo mañana a las 8: regar las plantas”.
    reminded: (when, text) => `Hecho: te lo recuerdo ${when}: ${text}`,
    planned: (when, text) => `Hecho: ${when} haré esto: ${text}`,
    moved: (when, text) => `Hecho: ahora te lo recuerdo ${when}: ${text}`,
    dropped: (text) => `«${text}» está eliminado.`,
    halted: 'En pausa: no vuelve hasta que lo reanudes.',
    resumed: 'Reanudado: vuelve a sus horas.',
    running: 'Lo hago ahora.',
    passed: 'Ese momento ya ha pasado: dime una hora que esté por llegar y te lo recordaré entonces.',
    when: '¿Cuándo quieres que te lo recuerde?',
    whenEach: (text) => `¿Cuándo debo hacerlo? Dilo, por ejemplo, así: «cada día a las 7: ${text}».`,
    ofWhat: '¿Qué quieres que te recuerde?',
    noSeconds: 'Puedo contar minutos enteros, pero no segundos: ¿cuántos minutos han de ser?',
    hereAlone: 'El servidor aún no pudo guardarlo, así que por ahora solo lo sabe este dispositivo.',
    whileOpen: 'Ocurre mientras Vexora está abierta, o en cuanto la abras de nuevo.',
    silent: 'Llega como una línea en el chat mientras Vexora está abierta, sin sonido.',
    // “a las” is supplied here, so “19:00” gives “mejor a las 19:00”.
    evening: (hour) => `Si querías decir por la tarde, di «mejor a las ${hour}».`,
    today: 'Hoy',
    later: 'Más tarde',
    none: 'Aún no tienes recordatorios.',
    noneThen: 'Para entonces no hay recordatorios.',
    paused: 'en pausa',
    noTime: 'sin hora',
    kinds: {
      reminder: 'recordatorio',
      commitment: 'compromiso',
      task: 'rutina',
      watch: 'página vigilada',
      reply: 'se envía solo',
    },
  },
  fr: {
    // French puts a space before a colon and a question mark and inside guillemets. The lines of
    // this set all follow that, so don't trim it as a slip.
    reminded: (when, text) => `C'est noté : je te le rappelle ${when} : ${text}`,
    planned: (when, text) => `C'est noté : ${when}, je ferai ceci : ${text}`,
    moved: (when, text) => `C'est noté : je te le rappelle maintenant ${when} : ${text}`,
    dropped: (text) => `« ${text} » est supprimé.`,
    halted: 'En pause : cela ne reviendra que quand tu le reprendras.',
    resumed: 'Repris : cela revient à ses heures.',
    running: 'Je le fais maintenant.',
    passed: 'Ce moment est déjà passé : donne-moi une heure à venir et je te le rappellerai.',
    when: 'Quand dois-je te le rappeler ?',
    whenEach: (text) => `Quand dois-je le faire ? Dis par exemple « chaque jour à 7 h : ${text} ».`,
    ofWhat: 'Que dois-je te rappeler ?',
    noSeconds: 'Je peux compter des minutes entières, pas des secondes : combien de minutes ?',
    hereAlone: "Le serveur n'a pas encore pu l'enregistrer, donc pour l'instant seul cet appareil le sait.",
    whileOpen: "Cela se fait tant que Vexora est ouvert, ou dès que tu l'ouvres à nouveau.",
    silent: 'Cela vient comme une ligne dans le chat tant que Vexora est ouvert, sans aucun son.',
    evening: (hour) => `Si tu voulais dire le soir, dis « plutôt à ${hour} ».`,
    today: "Aujourd'hui",
    later: 'Plus tard',
    none: "Tu n'as pas encore de rappels.",
    noneThen: "Il n'y a pas de rappel à ce moment-là.",
    paused: 'en pause',
    noTime: 'sans heure',
    kinds: {
      reminder: 'rappel',
      commitment: 'engagement',
      task: 'routine',
      watch: 'page surveillée',
      reply: 'envoyé tout seul',
    },
  },
  it: {
    reminded: (when, text) => `Fatto: te lo ricordo ${when}: ${text}`,
    planned: (when, text) => `Fatto: ${when} farò questo: ${text}`,
    // “ora” is all that sets this apart from `reminded`; without it a moved reminder would sound
    // like a new one.
    moved: (when, text) => `Fatto: ora te lo ricordo ${when}: ${text}`,
    dropped: (text) => `«${text}» è eliminato.`,
    halted: 'In pausa: torna solo quando lo riprendi.',
    resumed: 'Ripreso: torna ai suoi orari.',
    running: 'Lo faccio adesso.',
    passed: 'Quel momento è già passato: dimmi un orario che deve ancora venire e te lo ricorderò.',
    when: 'Quando devo ricordartelo?',
    whenEach: (text) => `Quando devo farlo? Dillo per esempio così: «ogni giorno alle 7: ${text}».`,
    ofWhat: 'Che cosa devo ricordarti?',
    noSeconds: 'Posso contare minuti interi, non secondi: quanti minuti devono essere?',
    hereAlone: 'Il server non ha ancora potuto salvarlo, quindi per ora lo sa solo questo dispositivo.',
    whileOpen: 'Succede mentre Vexora è aperta, o appena la riapri.',
    silent: 'Arriva come riga nella chat mentre Vexora è aperta, senza suono.',
    evening: (hour) => `Se intendevi la sera, di’ «meglio alle ${hour}».`,
    today: 'Oggi',
    later: 'Più tardi',
    none: 'Non hai ancora promemoria.',
    noneThen: 'Allora non c’è nessun promemoria.',
    paused: 'in pausa',
    noTime: 'senza ora',
    kinds: {
      reminder: 'promemoria',
      commitment: 'impegno',
      task: 'routine',
      watch: 'pagina seguita',
      reply: 'si invia da solo',
    },
  },
  pt: {
    // The user is “você” here, with verbs in the third person to match, unlike the familiar second
    // person of the Spanish, French and Italian sets.
    reminded: (when, text) => `Feito: lembro você ${when}: ${text}`,
    planned: (when, text) => `Feito: ${when} vou fazer isto: ${text}`,
    moved: (when, text) => `Feito: agora lembro você ${when}: ${text}`,
    dropped: (text) => `“${text}” foi removido.`,
    halted: 'Pausado: só volta quando você retomar.',
    resumed: 'Retomado: volta nos seus horários.',
    running: 'Faço agora.',
    passed: 'Esse momento já passou: diga um horário que ainda vai chegar e eu lembro você.',
    when: 'Quando devo lembrar você?',
    whenEach: (text) => `Quando devo fazer isso? Diga, por exemplo, assim: “todo dia às 7: ${text}”.`,
    ofWhat: 'Do que devo lembrar você?',
    noSeconds: 'Consigo contar minutos inteiros, não segundos: quantos minutos devem ser?',
    hereAlone: 'O servidor ainda não conseguiu salvar, então por enquanto só este aparelho sabe.',
    whileOpen: 'Acontece enquanto o Vexora está aberto, ou assim que você o abrir de novo.',
    silent: 'Vem como uma linha na conversa enquanto o Vexora está aberto, sem som.',
    evening: (hour) => `Se você quis dizer à noite, diga “melhor às ${hour}”.`,
    today: 'Hoje',
    later: 'Mais tarde',
    none: 'Você ainda não tem lembretes.',
    noneThen: 'Não há nenhum lembrete para então.',
    paused: 'pausado',
    noTime: 'sem hora',
    kinds: {
      reminder: 'lembrete',
      commitment: 'compromisso',
      task: 'rotina',
      watch: 'página vigiada',
      reply: 'enviado sozinho',
    },
  },
  zh: {
    // 在 is part of this line, so `when` must not bring its own: “明天8点” gives “我会在明天8点提醒你”. In
    // `planned` the time opens the clause without it.
    reminded: (when, text) => `好的，我会在${when}提醒你：${text}`,
    planned: (when, text) => `好的，${when}我会做这件事：${text}`,
    moved: (when, text) => `好的，改为${when}提醒你：${text}`,
    dropped: (text) => `已取消“${text}”。`,
    halted: '已暂停，恢复后才会继续。',
    resumed: '已恢复，会按原来的时间进行。',
    running: '现在就做。',
    passed: '那个时间已经过去了——告诉我一个将来的时间，到时我会提醒你。',
    when: '要我什么时候提醒你？',
    whenEach: (text) => `要我什么时候做？可以这样说：“每天7点：${text}”。`,
    ofWhat: '要提醒你什么？',
    noSeconds: '我只能按整分钟计时，不能按秒——要几分钟？',
    hereAlone: '服务器还没能保存，所以暂时只保存在这台设备上。',
    whileOpen: 'Vexora 打开时就会进行，或者在你下次打开时进行。',
    silent: 'Vexora 打开时，它会作为一行文字出现在聊天里，没有声音。',
    evening: (hour) => `如果你指的是晚上，请说“改成${hour}”。`,
    today: '今天',
    later: '以后',
    none: '你还没有提醒。',
    noneThen: '那时没有提醒。',
    paused: '已暂停',
    noTime: '未设时间',
    kinds: { reminder: '提醒', commitment: '约定', task: '例行任务', watch: '关注的网页', reply: '自动发送' },
  },
}

/** In the language of what the user has said. */
export function repliesTo(said: string): Replies {
  // Chosen anew from the words passed in, so a user who changes language is answered in the new
  // one. A tongue without a set, say “nl”, gives undefined and so English.
  return replies[tongueOf(said)] ?? english
}

/** As the end of a sentence. */
export function ended(text: string): string {
  // Only the last character is tested. “Call Ann” gets a stop, “Really?” and “好。” keep their own,
  // and a text that ends in a space or a closing quotation mark has one added.
  return `${begunLarge(text)}${/[.!?…。！？]$/.test(text) ? '' : '.'}`
}
