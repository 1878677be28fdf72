/*
 * Holds the wording of replies about kept records in six languages and picks a set by the language
 * of the user's own words. recordRepliesTo gives the text to tongueOf and looks its answer up in
 * the table; a language without an entry, English among them, comes out as undefined, and the
 * caller has to bring its own sentence then. dayFor makes the same look-up first, so that
 * dayInWords gets a language only where the replies have one too, and a date never speaks another
 * language than the sentence around it. sentence closes a phrase with the full stop of its script.
 * No state is kept between calls.
 */
import { dayInWords } from '#memory/days'
import { tongueOf } from '#rules/language/languages'

/**
 * What is said when goals, tasks, notes, ideas and meetings are kept by talking. English has its own sentence for each of
 * them, where it is said; the other languages have one for all.
 */
export interface RecordReplies {
  which: string
  are: string
  none: string
  /**
   * In five of the six languages the text ends in a space, so that the next sentence can be put
   * straight after it. The Chinese one ends in its full-width stop, which needs no space.
   */
  missing: (name: string) => string
  /**
   * The number is put in as it comes, and no plural form is chosen: 1 gives “… und 1 weitere.” and
   * 0 would be announced as well, so the caller has to leave the line out when nothing is left.
   */
  more: (left: number) => string
  notSaved: string
  /** Beside the way back. */
  saved: (title: string) => string
  /**
   * Like saved and deleted, it ends without a full stop in each language, so that it can stand as
   * a short label or inside takenBack. Where it has to be a sentence, the function of that name
   * adds the stop: “.” after „X“ geändert, “。” after the Chinese wording, as that has Han
   * characters in it.
   */
  changed: (title: string) => string
  deleted: (title: string) => string
  /** What stood beside the way back. */
  takenBack: (what: string) => string
  delete: (title: string) => string
  yesDelete: string
  /** There is one like it. */
  similar: (title: string) => string
  /**
   * This and useIt are the two ways to answer similar: add a second record all the same, or go on
   * with the one that is there.
   */
  anyway: string
  useIt: string
  whatName: string
  whatText: string
  newName: (title: string) => string
  newText: (title: string) => string
  newPlace: (title: string) => string
  newDay: (title: string) => string
  whatToLog: (title: string) => string
  /**
   * The day has to come in words already, as dayFor gives it. It is put in untouched, so
   * “2026-06-10” would be shown just like that.
   */
  due: (title: string, day: string) => string
  open: (title: string) => string
  blocked: (title: string) => string
  /**
   * The step comes first and what it belongs to second. Both are strings, so the compiler doesn't
   * notice when they are swapped, and the sentence would then say the reverse.
   */
  partOf: (step: string, title: string) => string
  /**
   * The title is that of the record which was to get a step. Steps go one level deep: what is a
   * step of something else is refused any of its own.
   */
  wholeStep: (title: string) => string
  steps: string
  done: string
  until: (day: string) => string
  overdue: string
  soon: string
  waiting: string
  noNextStep: string
  /**
   * It claims that nothing is late or due soon, so it is true only when both of those groups are
   * empty. Of blocked things, or those without a next step, it says nothing.
   */
  onTrack: string
  empty: string
  /** Of a meeting. */
  recorded: (title: string) => string
  noRecap: string
  /**
   * The keys are English headings, the same six in each language, and the values are what is shown
   * for them. The type takes any string as a key, so the compiler catches neither a forgotten
   * heading nor a misspelt one; looking up one that isn't listed gives undefined.
   */
  recap: Readonly<Record<string, string>>
  nobodyThere: string
  /** Above a mail to those who were there. */
  mailTo: (names: string, title: string) => string
  /**
   * The day may be empty. Each language keeps its preposition inside the “day && …” part, so that
   * both vanish together and no stray “am” or “del” is left before the colon.
   */
  mailAbout: (title: string, day: string) => string
  noOwner: string
}

/**
 * The keys have to be spelled as tongueOf returns them. The type demands each field of each
 * language, so a new reply has to be written six times before this compiles. English must stay
 * out: with an entry for it, recordRepliesTo would no longer give undefined, which is how callers
 * know to use their own English.
 */
const replies: Readonly<Record<string, RecordReplies>> = {
  de: {
    which: 'Was davon meinst du?',
    are: 'Es gibt:',
    none: 'Da ist noch nichts gespeichert.',
    // The mark that closes a German quotation is the very character that opens one in the
    // Portuguese and Chinese texts. Replacing it throughout the table would break the others.
    missing: (name) => `„${name}“ finde ich nicht. `,
    more: (left) => `… und ${left} weitere.`,
    notSaved: 'Das konnte ich gerade nicht speichern.',
    saved: (title) => `„${title}“ gespeichert`,
    changed: (title) => `„${title}“ geändert`,
    deleted: (title) => `„${title}“ gelöscht`,
    // What was undone is put in as it stands: after a colon here and in Chinese, in brackets with
    // a full stop behind them in the other four. A phrase without its own stop fits both, as in
    // “Zurückgenommen: „X“ gelöscht”.
    takenBack: (what) => `Zurückgenommen: ${what}`,
    delete: (title) => `„${title}“ löschen?`,
    yesDelete: 'Ja, löschen',
    similar: (title) => `„${title}“ gibt es schon. Soll noch eins dazu?`,
    anyway: 'Trotzdem anlegen',
    useIt: 'Das vorhandene nehmen',
    whatName: 'Wie soll es heißen?',
    whatText: 'Was soll ich aufschreiben?',
    newName: (title) => `Wie soll „${title}“ jetzt heißen?`,
    newText: (title) => `Was soll jetzt in „${title}“ stehen?`,
    newPlace: (title) => `Wohin soll „${title}“?`,
    newDay: (title) => `Wann ist „${title}“ jetzt fällig?`,
    whatToLog: (title) => `Was soll ich bei „${title}“ eintragen?`,
    due: (title, day) => `„${title}“ ist jetzt am ${day} fällig.`,
    open: (title) => `„${title}“ ist wieder offen.`,
    blocked: (title) => `Notiert: Bei „${title}“ geht es gerade nicht weiter.`,
    partOf: (step, title) => `„${step}“ ist jetzt ein Schritt von „${title}“.`,
    wholeStep: (title) => `„${title}“ ist selbst schon ein Schritt und kann keine eigenen haben.`,
    steps: 'Schritte',
    done: 'erledigt',
    until: (day) => `bis ${day}`,
    overdue: 'Überfällig',
    soon: 'Bald fällig',
    waiting: 'Geht nicht weiter',
    noNextStep: 'Noch ohne nächsten Schritt',
    onTrack: 'Nichts ist überfällig oder bald fällig: Alles läuft.',
    empty: 'Da steht noch nichts.',
    recorded: (title) => `„${title}“ ist festgehalten. Frag mich jederzeit, was besprochen wurde.`,
    noRecap: 'Zu diesem Treffen ist noch nichts festgehalten. Sag mir, was beschlossen wurde.',
    nobodyThere: 'Ich weiß nicht, wer dabei war. Sag es mir so: „Teilnehmer: …“.',
    // The names come as one string, so whoever calls this has joined them already, with the “and”
    // of the right language if there is to be one.
    mailTo: (names, title) => `Eine Mail an ${names} zum Treffen „${title}“:`,
    // With the title “Budget” and the day “3. Mai” this gives “Zu unserem Treffen „Budget“ am 3.
    // Mai:”. With an empty day, “day && …” is the empty string itself and the result is “Zu
    // unserem Treffen „Budget“:”.
    mailAbout: (title, day) => `Zu unserem Treffen „${title}“${day && ` am ${day}`}:`,
    noOwner: 'noch offen',
    recap: {
      Decisions: 'Beschlüsse',
      Proposals: 'Vorschläge',
      'Open questions': 'Offene Fragen',
      Actions: 'Aufgaben',
      Disagreements: 'Uneinigkeiten',
      Background: 'Hintergrund',
    },
  },
  es: {
    which: '¿Cuál quieres decir?',
    are: 'Hay:',
    none: 'Todavía no hay nada guardado.',
    missing: (name) => `No encuentro «${name}». `,
    more: (left) => `… y ${left} más.`,
    notSaved: 'Ahora no he podido guardarlo.',
    // The colon sets the participle apart from the title, so that it needn't agree with it: one
    // form serves for a goal, a task, a note or a meeting. French, Italian and Portuguese are
    // built the same way.
    saved: (title) => `«${title}»: guardado`,
    changed: (title) => `«${title}»: cambiado`,
    deleted: (title) => `«${title}»: eliminado`,
    takenBack: (what) => `Deshecho (${what}).`,
    delete: (title) => `¿Eliminar «${title}»?`,
    yesDelete: 'Sí, eliminar',
    similar: (title) => `Ya existe «${title}». ¿Añado otro?`,
    anyway: 'Añadir de todos modos',
    useIt: 'Usar el que ya existe',
    whatName: '¿Cómo debe llamarse?',
    whatText: '¿Qué quieres que anote?',
    newName: (title) => `¿Cómo debe llamarse ahora «${title}»?`,
    newText: (title) => `¿Qué debe decir ahora «${title}»?`,
    newPlace: (title) => `¿Adónde va «${title}»?`,
    newDay: (title) => `¿Para cuándo es ahora «${title}»?`,
    whatToLog: (title) => `¿Qué anoto en «${title}»?`,
    // The article “el” is part of the sentence, so the day must not bring one along. The same goes
    // for until, and for mailAbout, where “del” holds it.
    due: (title, day) => `«${title}» es ahora para el ${day}.`,
    open: (title) => `«${title}» está otra vez en marcha.`,
    blocked: (title) => `Anotado: «${title}» no puede avanzar por ahora.`,
    partOf: (step, title) => `«${step}» ya es un paso de «${title}».`,
    wholeStep: (title) => `«${title}» ya es un paso y no puede tener otros propios.`,
    steps: 'Pasos',
    done: 'hecho',
    until: (day) => `hasta el ${day}`,
    overdue: 'Atrasado',
    soon: 'Vence pronto',
    waiting: 'No puede avanzar',
    noNextStep: 'Aún sin próximo paso',
    onTrack: 'Nada está atrasado ni vence pronto: todo va bien.',
    empty: 'Todavía no hay nada escrito.',
    // The feminine “registrada” goes with “reunión” and not with the title, which works because
    // this is said of meetings alone.
    recorded: (title) => `«${title}» está registrada. Pregúntame cuando quieras qué se habló.`,
    noRecap: 'De esa reunión aún no hay nada anotado. Dime qué se decidió.',
    nobodyThere: 'No sé quién estuvo. Dímelo así: «Asistentes: …».',
    mailTo: (names, title) => `Un correo para ${names} sobre la reunión «${title}»:`,
    mailAbout: (title, day) => `Sobre nuestra reunión «${title}»${day && ` del ${day}`}:`,
    noOwner: 'por decidir',
    recap: {
      Decisions: 'Decisiones',
      Proposals: 'Propuestas',
      'Open questions': 'Preguntas abiertas',
      Actions: 'Tareas',
      Disagreements: 'Desacuerdos',
      Background: 'Contexto',
    },
  },
  fr: {
    which: 'Lequel veux-tu dire ?',
    are: 'Il y a :',
    none: "Rien n'est encore enregistré.",
    missing: (name) => `Je ne trouve pas « ${name} ». `,
    more: (left) => `… et ${left} de plus.`,
    notSaved: "Je n'ai pas pu l'enregistrer pour le moment.",
    saved: (title) => `« ${title} » : enregistré`,
    changed: (title) => `« ${title} » : modifié`,
    deleted: (title) => `« ${title} » : supprimé`,
    takenBack: (what) => `Annulé (${what}).`,
    delete: (title) => `Supprimer « ${title} » ?`,
    yesDelete: 'Oui, supprimer',
    similar: (title) => `« ${title} » existe déjà. Faut-il en ajouter un autre ?`,
    anyway: 'Ajouter quand même',
    useIt: "Garder l'existant",
    whatName: 'Quel nom lui donner ?',
    whatText: 'Que dois-je noter ?',
    // The backticks let the straight apostrophe stand unescaped. French texts without a value to
    // put in are in double quotes for the same reason, while the Italian ones use the curly
    // apostrophe and can stay in single quotes.
    newName: (title) => `Comment « ${title} » doit-il s'appeler maintenant ?`,
    newText: (title) => `Que doit dire « ${title} » maintenant ?`,
    newPlace: (title) => `Où mettre « ${title} » ?`,
    newDay: (title) => `Pour quand est « ${title} » maintenant ?`,
    whatToLog: (title) => `Que dois-je noter pour « ${title} » ?`,
    due: (title, day) => `« ${title} » est maintenant pour le ${day}.`,
    open: (title) => `« ${title} » est de nouveau en cours.`,
    blocked: (title) => `C'est noté : « ${title} » est bloqué pour le moment.`,
    partOf: (step, title) => `« ${step} » est maintenant une étape de « ${title} ».`,
    wholeStep: (title) => `« ${title} » est déjà une étape et ne peut pas en avoir.`,
    steps: 'Étapes',
    done: 'terminé',
    until: (day) => `d'ici le ${day}`,
    overdue: 'En retard',
    soon: 'Bientôt à rendre',
    waiting: 'Bloqué',
    noNextStep: 'Sans prochaine étape',
    onTrack: "Rien n'est en retard ni à rendre bientôt : tout va bien.",
    empty: "Rien n'y est encore écrit.",
    recorded: (title) => `« ${title} » est noté. Demande-moi quand tu veux ce qui s'est dit.`,
    noRecap: "Rien n'est encore noté sur cette réunion. Dis-moi ce qui a été décidé.",
    nobodyThere: 'Je ne sais pas qui était là. Dis-le-moi ainsi : « Participants : … ».',
    mailTo: (names, title) => `Un mail à ${names} au sujet de la réunion « ${title} » :`,
    mailAbout: (title, day) => `Au sujet de notre réunion « ${title} »${day && ` du ${day}`} :`,
    noOwner: 'à décider',
    recap: {
      Decisions: 'Décisions',
      Proposals: 'Propositions',
      'Open questions': 'Questions ouvertes',
      Actions: 'Tâches',
      Disagreements: 'Désaccords',
      Background: 'Contexte',
    },
  },
  it: {
    which: 'Quale intendi?',
    are: 'Ci sono:',
    none: 'Non c’è ancora nulla di salvato.',
    missing: (name) => `Non trovo «${name}». `,
    // “altri” is a fixed plural, whatever the number is.
    more: (left) => `… e altri ${left}.`,
    notSaved: 'In questo momento non sono riuscito a salvarlo.',
    saved: (title) => `«${title}»: salvato`,
    changed: (title) => `«${title}»: modificato`,
    deleted: (title) => `«${title}»: eliminato`,
    takenBack: (what) => `Annullato (${what}).`,
    delete: (title) => `Eliminare «${title}»?`,
    yesDelete: 'Sì, elimina',
    similar: (title) => `«${title}» c’è già. Ne aggiungo un altro?`,
    anyway: 'Aggiungi lo stesso',
    useIt: 'Usa quello che c’è',
    whatName: 'Come deve chiamarsi?',
    whatText: 'Che cosa devo annotare?',
    newName: (title) => `Come deve chiamarsi ora «${title}»?`,
    newText: (title) => `Che cosa deve dire ora «${title}»?`,
    newPlace: (title) => `Dove va «${title}»?`,
    newDay: (title) => `Per quando è ora «${title}»?`,
    whatToLog: (title) => `Che cosa annoto per «${title}»?`,
    due: (title, day) => `«${title}» ora scade il ${day}.`,
    open: (title) => `«${title}» è di nuovo in corso.`,
    blocked: (title) => `Annotato: «${title}» per ora è fermo.`,
    partOf: (step, title) => `«${step}» ora è un passo di «${title}».`,
    wholeStep: (title) => `«${title}» è già un passo e non può averne di propri.`,
    steps: 'Passi',
    done: 'fatto',
    until: (day) => `entro il ${day}`,
    overdue: 'In ritardo',
    soon: 'In scadenza',
    waiting: 'Fermo',
    noNextStep: 'Ancora senza prossimo passo',
    onTrack: 'Niente è in ritardo o in scadenza: va tutto bene.',
    empty: 'Non c’è ancora scritto nulla.',
    recorded: (title) => `«${title}» è annotato. Chiedimi quando vuoi che cosa si è detto.`,
    noRecap: 'Di quella riunione non c’è ancora nulla. Dimmi che cosa è stato deciso.',
    nobodyThere: 'Non so chi c’era. Dimmelo così: «Partecipanti: …».',
    mailTo: (names, title) => `Una mail a ${names} sulla riunione «${title}»:`,
    // “del” holds the article, so the day follows without one, and both go when the day is empty.
    mailAbout: (title, day) => `Sulla nostra riunione «${title}»${day && ` del ${day}`}:`,
    noOwner: 'da decidere',
    recap: {
      Decisions: 'Decisioni',
      Proposals: 'Proposte',
      'Open questions': 'Domande aperte',
      Actions: 'Compiti',
      Disagreements: 'Disaccordi',
      Background: 'Contesto',
    },
  },
  pt: {
    which: 'Qual você quer dizer?',
    are: 'Há:',
    none: 'Ainda não há nada salvo.',
    missing: (name) => `Não encontro “${name}”. `,
    more: (left) => `… e mais ${left}.`,
    notSaved: 'Não consegui salvar isso agora.',
    saved: (title) => `“${title}”: salvo`,
    changed: (title) => `“${title}”: alterado`,
    deleted: (title) => `“${title}”: excluído`,
    takenBack: (what) => `Desfeito (${what}).`,
    delete: (title) => `Excluir “${title}”?`,
    yesDelete: 'Sim, excluir',
    similar: (title) => `“${title}” já existe. Adiciono outro?`,
    anyway: 'Adicionar mesmo assim',
    useIt: 'Usar o que já existe',
    whatName: 'Como deve se chamar?',
    whatText: 'O que devo anotar?',
    newName: (title) => `Como “${title}” deve se chamar agora?`,
    newText: (title) => `O que “${title}” deve dizer agora?`,
    newPlace: (title) => `Para onde vai “${title}”?`,
    newDay: (title) => `Para quando é “${title}” agora?`,
    whatToLog: (title) => `O que anoto em “${title}”?`,
    // Portuguese puts no article before the day, here or in until and mailAbout, unlike Spanish,
    // French and Italian. A day that fits after “el” or “le” therefore fits here as well.
    due: (title, day) => `“${title}” agora é para ${day}.`,
    open: (title) => `“${title}” está em andamento de novo.`,
    blocked: (title) => `Anotado: “${title}” está parado por enquanto.`,
    partOf: (step, title) => `“${step}” agora é um passo de “${title}”.`,
    wholeStep: (title) => `“${title}” já é um passo e não pode ter outros.`,
    steps: 'Passos',
    done: 'feito',
    until: (day) => `até ${day}`,
    overdue: 'Atrasado',
    soon: 'Vence em breve',
    waiting: 'Parado',
    noNextStep: 'Ainda sem próximo passo',
    onTrack: 'Nada está atrasado nem vence em breve: tudo certo.',
    empty: 'Ainda não há nada escrito.',
    recorded: (title) => `“${title}” está registrada. Pergunte quando quiser o que foi dito.`,
    noRecap: 'Ainda não há nada sobre essa reunião. Diga o que foi decidido.',
    nobodyThere: 'Não sei quem estava. Diga assim: “Participantes: …”.',
    mailTo: (names, title) => `Um e-mail para ${names} sobre a reunião “${title}”:`,
    mailAbout: (title, day) => `Sobre a nossa reunião “${title}”${day && ` de ${day}`}:`,
    noOwner: 'a definir',
    recap: {
      Decisions: 'Decisões',
      Proposals: 'Propostas',
      'Open questions': 'Perguntas em aberto',
      Actions: 'Tarefas',
      Disagreements: 'Divergências',
      Background: 'Contexto',
    },
  },
  zh: {
    which: '你指的是哪一个？',
    are: '现有：',
    none: '还没有保存任何内容。',
    missing: (name) => `我找不到“${name}”。`,
    // The spaces set the figure off from the characters around it; the day is set off in the same
    // way in due and until.
    more: (left) => `……还有 ${left} 个。`,
    notSaved: '刚才没能保存。',
    saved: (title) => `已保存“${title}”`,
    changed: (title) => `已更改“${title}”`,
    deleted: (title) => `已删除“${title}”`,
    takenBack: (what) => `已撤回：${what}`,
    delete: (title) => `要删除“${title}”吗？`,
    yesDelete: '是的，删除',
    similar: (title) => `已经有“${title}”了，要再添加一个吗？`,
    anyway: '仍然添加',
    useIt: '使用现有的',
    whatName: '要叫什么名字？',
    whatText: '要我记下什么？',
    newName: (title) => `“${title}”现在要叫什么？`,
    newText: (title) => `“${title}”现在要写什么？`,
    newPlace: (title) => `“${title}”要放到哪里？`,
    newDay: (title) => `“${title}”现在什么时候到期？`,
    whatToLog: (title) => `要在“${title}”中记下什么？`,
    due: (title, day) => `“${title}”现在的期限是 ${day}。`,
    open: (title) => `“${title}”已重新开始。`,
    blocked: (title) => `记下了：“${title}”暂时无法继续。`,
    partOf: (step, title) => `“${step}”现在是“${title}”的一个步骤。`,
    wholeStep: (title) => `“${title}”本身已经是一个步骤，不能再有步骤。`,
    steps: '步骤',
    done: '已完成',
    until: (day) => `期限 ${day}`,
    overdue: '已逾期',
    soon: '即将到期',
    waiting: '无法继续',
    noNextStep: '还没有下一步',
    onTrack: '没有逾期或即将到期的事项，一切顺利。',
    empty: '还没有内容。',
    recorded: (title) => `“${title}”已记录，随时可以问我讨论了什么。`,
    noRecap: '这次会议还没有记录，请告诉我决定了什么。',
    nobodyThere: '我不知道谁参加了。请这样告诉我：“参会者：…”。',
    mailTo: (names, title) => `给 ${names} 的邮件，关于会议“${title}”：`,
    // Chinese names the day before the meeting and not after the title. Both spaces belong to the
    // conditional part, so an empty day leaves “关于我们的会议” without a gap.
    mailAbout: (title, day) => `关于我们${day && ` ${day} `}的会议“${title}”：`,
    noOwner: '待定',
    recap: {
      Decisions: '决定',
      Proposals: '提议',
      'Open questions': '待定问题',
      Actions: '任务',
      Disagreements: '分歧',
      Background: '背景',
    },
  },
}

/** With its full stop. */
export const sentence = (words: string): string => words + (/\p{Script=Han}/u.test(words) ? '。' : '.')

/** "2026-06-10" as people write it who have said this. */
export const dayFor = (said: string, day: string): string => dayInWords(day, recordRepliesTo(said) && tongueOf(said))

/** In the language of what the user has said; undefined where that is English. */
export const recordRepliesTo = (said: string): RecordReplies | undefined => replies[tongueOf(said)]
