/*
 * Holds the sentences about tasks and reminders in six languages and picks the set that fits what
 * the user wrote. `tongueOf` reads the language from the user's words, and its result is the key
 * into one table. A language without an entry there gives undefined, so a caller must have a
 * sentence of its own for that case. The sentences are plain strings, or functions that put in
 * what they are handed: titles, times and names arrive as finished text and are neither formatted
 * nor translated here. Nothing is stored or changed, so calls may come in any order.
 */
import { tongueOf } from '#rules/language/languages'

/**
 * What is said about tasks and reminders beside `reminder-replies.ts`. English has its own sentences where they are said,
 * which tell more cases apart.
 */
export interface TaskReplies {
  /** Beside the way back. */
  planned: (title: string) => string
  /**
   * A whole sentence with its full stop, as `again` is too. `planned`, `moved` and `dropped` end
   * without one in each language, and a new translation has to keep to that.
   */
  unplanned: (title: string) => string
  moved: (title: string) => string
  dropped: (title: string) => string
  /** What has come of going back. */
  again: (title: string) => string
  /** The server doesn't answer, so nothing has changed. */
  away: (titles: string) => string
  /**
   * Here the device itself could not save. `onDeviceAlone` is the other half: the device has it,
   * and only the server has not.
   */
  noRoom: string
  onDeviceAlone: string
  /**
   * Asks before several things are deleted together. `titles` is one finished text, so the caller
   * joins the titles; `yesRemove` words the consent to this question.
   */
  remove: (titles: string) => string
  yesRemove: string
  /**
   * Tells of a reminder that has already gone off, so `when` lies in the past here, while in
   * `nextTime` and `next` it is still to come.
   */
  wentOff: (title: string, when: string) => string
  /**
   * Done, with nothing to follow. What comes round again after it is done takes `nextTime`, which
   * also says when.
   */
  closed: (title: string) => string
  nextTime: (title: string, when: string) => string
  changed: (title: string, when: string) => string
  /**
   * `which`, `unknown` and `several` part three cases: it is open which task is meant, a name fits
   * nothing that is planned, or more than one task fits. Only the last of them lists what to
   * choose from.
   */
  which: string
  unknown: (name: string) => string
  several: (titles: string) => string
  whatToDo: string
  tasks: string
  /**
   * Closes a list that was cut short. `left` counts what is not shown, and not the whole: with 12
   * planned and 10 listed it is 2. Zero is not caught, and would be said as it stands.
   */
  more: (left: number) => string
  noTasks: string
  next: (title: string, when: string) => string
  notStarted: string
  /**
   * `said` is the user's own wording of a time that could not be read. It is quoted back, so that
   * they see which words were not understood.
   */
  noTime: (said: string) => string
  /** Of what comes again and again. */
  staysSo: (when: string) => string
  /**
   * `when` may be an empty string here, and the brackets then vanish with it. In the other
   * sentences an empty `when` would leave a gap.
   */
  onList: (title: string, when: string) => string
  place: (chat: string) => string
  /**
   * `hours` has to hold both ends and the word that joins them, since the sentences only put their
   * “between” to it: “22 und 7 Uhr” gives “Zwischen 22 und 7 Uhr bleibt es still.”
   */
  quiet: (hours: string) => string
  /**
   * Ends in a question, as the time offered is not quite the one asked for. `yes` words the
   * consent and repeats the time, so both should be given the same `when`.
   */
  nearest: (when: string) => string
  yes: (when: string) => string
}

/**
 * Each entry must have all members of `TaskReplies`, or it doesn't compile. The keys are plain
 * strings, though, so the compiler won't notice one that `tongueOf` never returns: such an entry
 * would just not be found.
 */
const replies: Readonly<Record<string, TaskReplies>> = {
  de: {
    // German speaks to the user as “du”, and Spanish, French and Italian are as familiar. A new
    // sentence should keep the form of address that its language has here.
    planned: (title) => `„${title}“ ist geplant`,
    unplanned: (title) => `Zurückgenommen: „${title}“ kommt nicht mehr.`,
    moved: (title) => `„${title}“ ist verschoben`,
    dropped: (title) => `„${title}“ ist gestrichen`,
    again: (title) => `„${title}“ kommt wieder wie vorher.`,
    away: (titles) =>
      `Der Server ist gerade nicht erreichbar, darum bleibt es, wie es war: ${titles}. Versuch es später noch einmal.`,
    noRoom: 'Das konnte ich nicht speichern: Auf diesem Gerät ist kein Platz mehr.',
    onDeviceAlone: 'Der Server hat es nicht gespeichert, nur dieses Gerät.',
    remove: (titles) => `Das alles löschen: ${titles}?`,
    yesRemove: 'Ja, löschen',
    wentOff: (title, when) => `Daran habe ich dich schon erinnert: „${title}“, ${when}.`,
    closed: (title) => `„${title}“ ist erledigt.`,
    nextTime: (title, when) => `Erledigt. „${title}“ kommt ${when} wieder.`,
    // The time stands in the middle and the title at the end, without quotation marks; it is so in
    // all six languages. `when` must therefore be a phrase that can go on a sentence, such as
    // “jeden Tag um 9”, and no sentence of its own.
    changed: (title, when) => `Gut, ab jetzt ${when}: ${title}.`,
    which: 'Welche Aufgabe meinst du?',
    unknown: (name) => `„${name}“ finde ich nicht unter dem, was geplant ist.`,
    several: (titles) => `Was davon meinst du? ${titles}`,
    whatToDo: 'Was soll ich dann tun oder sagen?',
    tasks: 'Geplant ist:',
    more: (left) => `… und ${left} weitere.`,
    noTasks: 'Es ist nichts geplant. Sag mir, was ich wann tun soll.',
    next: (title, when) => `„${title}“ kommt ${when}.`,
    notStarted: 'Das ließ sich gerade nicht starten. Versuch es gleich noch einmal.',
    noTime: (said) => `Welche Zeit „${said}“ meint, ist mir nicht klar. Sag zum Beispiel „morgen um 8“.`,
    staysSo: (when) => `Das kommt ${when}, und dabei bleibt es. Sag eine neue Zeit zum Beispiel so: „jeden Tag um 9“.`,
    // With “morgen” as `when` this ends in “erledigt hast (morgen).”, and with an empty one in
    // “erledigt hast.” The space before the bracket belongs to the optional part, so none is left
    // over before the full stop.
    onList: (title, when) => `„${title}“ bleibt auf deiner Liste, bis du es erledigt hast${when && ` (${when})`}.`,
    place: (chat) => `Es kommt im Chat „${chat}“.`,
    quiet: (hours) => `Zwischen ${hours} bleibt es still.`,
    nearest: (when) => `Ganz so geht es nicht. Am nächsten kommt: ${when}. Soll ich das nehmen?`,
    yes: (when) => `Ja, ${when}`,
  },
  es: {
    // The title comes first and a colon after it, also in `moved`, `dropped` and `closed`. So
    // “programado” needn't agree in gender or number with whatever the title names.
    planned: (title) => `«${title}»: programado`,
    unplanned: (title) => `Anulado: «${title}» ya no está programado.`,
    moved: (title) => `«${title}»: cambiado de hora`,
    dropped: (title) => `«${title}»: eliminado`,
    again: (title) => `«${title}» vuelve a estar como antes.`,
    away: (titles) =>
      `El servidor no responde ahora, así que todo queda como estaba: ${titles}. Inténtalo de nuevo más tarde.`,
    noRoom: 'No he podido guardarlo: en este dispositivo no queda espacio.',
    onDeviceAlone: 'El servidor no lo ha guardado, solo este dispositivo.',
    remove: (titles) => `¿Elimino todo esto: ${titles}?`,
    yesRemove: 'Sí, eliminar',
    wentOff: (title, when) => `Eso ya te lo recordé: «${title}», ${when}.`,
    closed: (title) => `«${title}»: hecho.`,
    nextTime: (title, when) => `Hecho. «${title}» vuelve ${when}.`,
    changed: (title, when) => `Hecho, a partir de ahora ${when}: ${title}.`,
    which: '¿Qué tarea quieres decir?',
    unknown: (name) => `No encuentro «${name}» entre lo que está programado.`,
    several: (titles) => `¿Cuál quieres decir? ${titles}`,
    whatToDo: '¿Qué debo hacer o decir entonces?',
    tasks: 'Está programado:',
    more: (left) => `… y ${left} más.`,
    noTasks: 'No hay nada programado. Dime qué debo hacer y cuándo.',
    next: (title, when) => `«${title}» viene ${when}.`,
    notStarted: 'No se ha podido iniciar ahora. Inténtalo de nuevo en un momento.',
    noTime: (said) => `No entiendo qué hora es «${said}». Di, por ejemplo, «mañana a las 8».`,
    staysSo: (when) => `Eso viene ${when}, y así se queda. Di la nueva hora así, por ejemplo: «cada día a las 9».`,
    onList: (title, when) => `«${title}» queda en tu lista hasta que digas que está hecho${when && ` (${when})`}.`,
    place: (chat) => `Llegará al chat «${chat}».`,
    quiet: (hours) => `Entre ${hours} no digo nada.`,
    nearest: (when) => `Exactamente así no puedo. Lo más parecido es: ${when}. ¿Lo hago así?`,
    yes: (when) => `Sí, ${when}`,
  },
  fr: {
    // French sets a space inside its quotation marks and before a colon or a question mark. The
    // texts without a placeholder stand in double quotes where they hold a straight apostrophe,
    // which would end a string in single quotes.
    planned: (title) => `« ${title} » est prévu`,
    unplanned: (title) => `Annulé : « ${title} » n'est plus prévu.`,
    moved: (title) => `« ${title} » est déplacé`,
    dropped: (title) => `« ${title} » est supprimé`,
    again: (title) => `« ${title} » est de nouveau prévu comme avant.`,
    away: (titles) =>
      `Le serveur ne répond pas pour le moment, donc rien n'a changé : ${titles}. Réessaie un peu plus tard.`,
    noRoom: "Je n'ai pas pu l'enregistrer : il n'y a plus de place sur cet appareil.",
    onDeviceAlone: "Le serveur ne l'a pas enregistré, seul cet appareil l'a fait.",
    remove: (titles) => `Supprimer tout cela : ${titles} ?`,
    yesRemove: 'Oui, supprimer',
    wentOff: (title, when) => `Je te l'ai déjà rappelé : « ${title} », ${when}.`,
    closed: (title) => `« ${title} » est terminé.`,
    nextTime: (title, when) => `C'est fait. « ${title} » revient ${when}.`,
    changed: (title, when) => `C'est noté, désormais ${when} : ${title}.`,
    which: 'Quelle tâche veux-tu dire ?',
    unknown: (name) => `Je ne trouve pas « ${name} » parmi ce qui est prévu.`,
    several: (titles) => `Laquelle veux-tu dire ? ${titles}`,
    whatToDo: 'Que dois-je faire ou dire à ce moment-là ?',
    tasks: 'Est prévu :',
    more: (left) => `… et ${left} de plus.`,
    noTasks: "Rien n'est prévu. Dis-moi quoi faire, et quand.",
    next: (title, when) => `« ${title} » vient ${when}.`,
    notStarted: "Cela n'a pas pu commencer. Réessaie dans un instant.",
    noTime: (said) => `Je ne comprends pas quelle heure est « ${said} ». Dis par exemple « demain à 8 h ».`,
    staysSo: (when) =>
      `Cela vient ${when}, et le reste. Donne la nouvelle heure ainsi, par exemple : « chaque jour à 9 h ».`,
    onList: (title, when) => `« ${title} » reste sur ta liste jusqu'à ce que ce soit fait${when && ` (${when})`}.`,
    place: (chat) => `Cela viendra dans la conversation « ${chat} ».`,
    quiet: (hours) => `Entre ${hours}, je ne dis rien.`,
    nearest: (when) => `Exactement ainsi, je ne peux pas. Le plus proche est : ${when}. Je le fais ?`,
    yes: (when) => `Oui, ${when}`,
  },
  it: {
    // The Italian texts write the apostrophe as ’, so they can stand in single quotes. A straight
    // one, typed into “l’ha salvato”, would end the string.
    planned: (title) => `«${title}»: in programma`,
    unplanned: (title) => `Annullato: «${title}» non è più in programma.`,
    moved: (title) => `«${title}»: spostato`,
    dropped: (title) => `«${title}»: eliminato`,
    again: (title) => `«${title}» è di nuovo in programma come prima.`,
    away: (titles) => `Il server ora non risponde, quindi resta tutto com’era: ${titles}. Riprova più tardi.`,
    noRoom: 'Non sono riuscito a salvarlo: su questo dispositivo non c’è più spazio.',
    onDeviceAlone: 'Il server non l’ha salvato, solo questo dispositivo.',
    remove: (titles) => `Elimino tutto questo: ${titles}?`,
    yesRemove: 'Sì, elimina',
    wentOff: (title, when) => `Te l’ho già ricordato: «${title}», ${when}.`,
    closed: (title) => `«${title}»: fatto.`,
    nextTime: (title, when) => `Fatto. «${title}» torna ${when}.`,
    changed: (title, when) => `Fatto, da ora ${when}: ${title}.`,
    which: 'Quale attività intendi?',
    unknown: (name) => `Non trovo «${name}» tra ciò che è in programma.`,
    several: (titles) => `Quale intendi? ${titles}`,
    whatToDo: 'Che cosa devo fare o dire allora?',
    tasks: 'In programma:',
    // The number comes last here, and before its word in German. Such differences in order are why
    // each language has the whole sentence as a function, and not just words to fill in.
    more: (left) => `… e altri ${left}.`,
    noTasks: 'Non c’è nulla in programma. Dimmi che cosa fare e quando.',
    next: (title, when) => `«${title}» arriva ${when}.`,
    notStarted: 'Ora non è stato possibile avviarlo. Riprova tra un momento.',
    noTime: (said) => `Non capisco che ora sia «${said}». Di’ per esempio «domani alle 8».`,
    staysSo: (when) => `Arriva ${when}, e resta così. Di’ il nuovo orario per esempio così: «ogni giorno alle 9».`,
    onList: (title, when) => `«${title}» resta nella tua lista finché non è fatto${when && ` (${when})`}.`,
    place: (chat) => `Arriverà nella chat «${chat}».`,
    quiet: (hours) => `Tra le ${hours} non dico nulla.`,
    nearest: (when) => `Proprio così non posso. Il più vicino è: ${when}. Lo faccio?`,
    yes: (when) => `Sì, ${when}`,
  },
  pt: {
    // Portuguese says “você”, so its requests read “Tente” and “Diga”, unlike the familiar forms
    // of the other languages.
    planned: (title) => `“${title}”: programado`,
    unplanned: (title) => `Cancelado: “${title}” não está mais programado.`,
    moved: (title) => `“${title}”: horário mudado`,
    dropped: (title) => `“${title}”: removido`,
    again: (title) => `“${title}” volta a ser como antes.`,
    away: (titles) =>
      `O servidor não responde agora, então tudo fica como estava: ${titles}. Tente de novo mais tarde.`,
    noRoom: 'Não consegui salvar: não há mais espaço neste aparelho.',
    onDeviceAlone: 'O servidor não salvou, só este aparelho.',
    remove: (titles) => `Remover tudo isto: ${titles}?`,
    yesRemove: 'Sim, remover',
    wentOff: (title, when) => `Disso eu já lembrei você: “${title}”, ${when}.`,
    closed: (title) => `“${title}”: feito.`,
    nextTime: (title, when) => `Feito. “${title}” volta ${when}.`,
    changed: (title, when) => `Feito, a partir de agora ${when}: ${title}.`,
    which: 'Qual tarefa você quer dizer?',
    unknown: (name) => `Não encontro “${name}” entre o que está programado.`,
    several: (titles) => `Qual você quer dizer? ${titles}`,
    whatToDo: 'O que devo fazer ou dizer então?',
    tasks: 'Está programado:',
    more: (left) => `… e mais ${left}.`,
    noTasks: 'Não há nada programado. Diga o que devo fazer e quando.',
    next: (title, when) => `“${title}” vem ${when}.`,
    notStarted: 'Não foi possível começar agora. Tente de novo daqui a pouco.',
    noTime: (said) => `Não entendi que horário é “${said}”. Diga, por exemplo, “amanhã às 8”.`,
    staysSo: (when) => `Isso vem ${when}, e fica assim. Diga o novo horário, por exemplo: “todo dia às 9”.`,
    onList: (title, when) => `“${title}” fica na sua lista até estar feito${when && ` (${when})`}.`,
    place: (chat) => `Vai chegar na conversa “${chat}”.`,
    quiet: (hours) => `Entre ${hours} eu não digo nada.`,
    nearest: (when) => `Exatamente assim não consigo. O mais próximo é: ${when}. Faço assim?`,
    yes: (when) => `Sim, ${when}`,
  },
  zh: {
    // Chinese takes full-width colons, commas, stops and question marks, with no space after them.
    // A half-width one in a new sentence would stand out.
    planned: (title) => `已安排“${title}”`,
    unplanned: (title) => `已撤回：“${title}”不再提醒。`,
    moved: (title) => `已改时间：“${title}”`,
    dropped: (title) => `已取消“${title}”`,
    again: (title) => `“${title}”已恢复原样。`,
    away: (titles) => `服务器现在没有回应，所以保持原样：${titles}。请稍后再试。`,
    noRoom: '没能保存：这台设备已经没有空间了。',
    onDeviceAlone: '服务器没有保存，只保存在这台设备上。',
    remove: (titles) => `要全部删除吗：${titles}？`,
    yesRemove: '是的，删除',
    wentOff: (title, when) => `这件事已经提醒过你了：“${title}”，${when}。`,
    closed: (title) => `“${title}”已完成。`,
    nextTime: (title, when) => `已完成。“${title}”下次是${when}。`,
    changed: (title, when) => `好的，从现在起${when}：${title}。`,
    which: '你指的是哪个任务？',
    unknown: (name) => `在已安排的事项中找不到“${name}”。`,
    several: (titles) => `你指的是哪一个？${titles}`,
    whatToDo: '到时候要我做什么或说什么？',
    tasks: '已安排：',
    more: (left) => `……还有 ${left} 个。`,
    noTasks: '没有安排任何事项。告诉我什么时候做什么。',
    next: (title, when) => `“${title}”：${when}。`,
    notStarted: '刚才没能开始，请稍后再试。',
    noTime: (said) => `我不明白“${said}”是什么时间，可以说“明天8点”。`,
    staysSo: (when) => `这一项是${when}，会保持不变。新的时间可以这样说：“每天9点”。`,
    // The optional part brings full-width brackets and no space before them, unlike in the other
    // languages.
    onList: (title, when) => `“${title}”会留在你的清单上，直到你完成它${when && `（${when}）`}。`,
    place: (chat) => `它会出现在聊天“${chat}”里。`,
    // The hours open the sentence, since the word for “between” follows them in Chinese.
    quiet: (hours) => `${hours} 之间不会打扰你。`,
    nearest: (when) => `我没法完全照办，最接近的是：${when}。这样可以吗？`,
    yes: (when) => `好的，${when}`,
  },
}

/** In the language of what the user has said; undefined where that is English. */
export const taskRepliesTo = (said: string): TaskReplies | undefined => replies[tongueOf(said)]
