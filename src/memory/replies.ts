/*
 * Holds the fixed sentences that confirm, refuse or ask back about memories, notes, goals and
 * tasks, in seven languages. A caller hands the user's message to `repliesTo`, which has
 * `tongueOf` name its language and returns the whole table for it, or the English one where there
 * is none. From that table the caller takes a plain string, or calls a function that puts a title,
 * a day or a count in its place. Nothing is stored or changed here. As each table is a `Replies`,
 * a sentence added there must be written in all seven before the types check.
 */
import { tongueOf } from '#rules/language/languages'

/** What is said again and again about memory and records, in the languages in which they are understood without a model. */
interface Replies {
  /** `said` is the whole message. */
  remembered: (what: string, said: string) => string
  /**
   * `what` is repeated word for word, so that the user sees which memory has gone. No table
   * translates or shortens it.
   */
  forgotten: (what: string) => string
  unknown: string
  /**
   * A refusal to hold a password or key as a memory. Where it was saved as a note instead,
   * `secretKept` is the one to use.
   */
  secret: string
  /** It lies in a note that no model is shown. */
  secretKept: (title: string) => string
  /**
   * Only a heading with a colon at its end. The secret is no argument, so the caller has to put
   * the note's text behind it.
   */
  secretShown: (title: string) => string
  /**
   * For something that was struck out and can't be brought back. Each language therefore asks to
   * be told once more.
   */
  secretLost: string
  /**
   * Heading over what is remembered. Where there is nothing to list, `nothing` takes its place, as
   * a colon with nothing behind it would look broken off.
   */
  known: string
  nothing: string
  /**
   * `told` and `fromFile` are no sentences but remarks in brackets, to be set behind a single
   * memory and tell where it came from.
   */
  told: string
  fromFile: string
  ofChat: string
  where: string
  noted: (title: string) => string
  added: (title: string) => string
  /** The same note, also where something was taken off a list. */
  changed: (title: string) => string
  /**
   * Both are strings, so the compiler can't notice when they are swapped: the old name comes
   * first.
   */
  renamed: (before: string, now: string) => string
  /** `day` is empty where it has none. */
  tracking: (title: string, day: string, type: string) => string
  /**
   * Meant for a task, and `reached` for a goal. English hardly shows it, but German says
   * “erledigt” for the one and “geschafft” for the other.
   */
  closed: (title: string) => string
  reached: (title: string) => string
  /**
   * Something was written down for it, and it stays open. Using this for a finished task would
   * contradict the English wording.
   */
  progress: (title: string) => string
  /**
   * `notes`, `goals` and `tasks` are headings that end in a colon. For an empty list each has its
   * counterpart in `noNotes`, `noGoals` and `noTasks`.
   */
  notes: string
  goals: string
  tasks: string
  noNotes: string
  noGoals: string
  noTasks: string
  /**
   * Only asks. `yesThrow` and `keepIt` are worded as the two answers to it, `thrown` and `kept` as
   * what is said after either.
   */
  throwAway: (title: string) => string
  /** All that is remembered of the user. */
  forgetAll: (count: number) => string
  yesThrow: string
  keepIt: string
  thrown: string
  kept: string
  /** All of it stands on the list. */
  there: (title: string) => string
  /** What was to be taken off it. */
  absent: (what: string, title: string) => string
  /** `day` is empty where it has none. */
  goal: (title: string, day: string) => string
  idea: (title: string) => string
  /** Of a message that names a month, and no day. */
  due: (month: string, day: string, thing: string) => string
  /**
   * `yes` and `noDate` fit the question in `due`: take the day that was proposed, or go without
   * one.
   */
  yes: string
  noDate: string
  temporary: string
}

/**
 * Stands by itself because it is used twice, as the table for `en` and as the fallback in
 * `repliesTo`. A change here reaches both.
 */
const english: Replies = {
  // After a colon `what` can stay as it is, whatever its grammar. `said` is left out, which
  // TypeScript allows: a function may take fewer parameters than its type names.
  remembered: (what) => `I'll remember: ${what}`,
  forgotten: (what) => `Forgotten: ${what}`,
  unknown: 'I remember nothing of that. What I know of you stands in Settings under Memory.',
  secret: 'I keep no passwords or keys among what I remember.',
  // Repeats the title and nothing else of the note, so the title has to be free of the secret.
  secretKept: (title) =>
    `Saved as “${title}” among your notes, where no AI model gets to see it. Ask me for it, and I show it to you.`,
  secretShown: (title) => `“${title}”, from your notes:`,
  secretLost: 'I have struck that out and no longer know what it was. Please tell me once more.',
  known: 'Here is what I remember about you:',
  nothing: "I don't have anything stored about you yet — tell me something and I'll remember it for next time.",
  told: '(you told me)',
  fromFile: '(from a file)',
  ofChat: 'How I remember this chat:',
  where: 'Settings → Memory shows where each of these came from, and lets you correct or delete it.',
  noted: (title) => `Saved as "${title}".`,
  added: (title) => `Added to "${title}".`,
  changed: (title) => `Updated "${title}" — the same note, no second copy.`,
  renamed: (before, now) => `Done — "${before}" is now called "${now}".`,
  there: (title) => `That is on "${title}" already.`,
  // Two strings again, and what was looked for comes before the list's title. The colon at the
  // end, found in all seven languages, leads on to something that the caller adds.
  absent: (what, title) => `“${what}” is not on "${title}":`,
  // An empty `day` makes `day && …` an empty string, so comma and “due” vanish with it: ('Pay
  // rent', '', 'task') ends in “(task)”, and with '3 May' it is “(task, due 3 May)”. Pass the
  // empty string and not undefined, which the template would print as a word.
  tracking: (title, day, type) =>
    `Tracking "${title}" (${type}${day && `, due ${day}`}). You can see it in Settings under Tasks.`,
  closed: (title) => `Done — "${title}" is closed.`,
  reached: (title) => `Done — "${title}" is marked done.`,
  progress: (title) => `Logged — "${title}" is still open.`,
  notes: 'Your notes:',
  goals: 'Your goals:',
  tasks: 'What you are tracking:',
  noNotes: 'No notes saved yet — tell me one and I will keep it.',
  noGoals: 'No goals saved yet — tell me one and I will save it.',
  noTasks: 'Nothing tracked right now — tell me something to track and I will keep it.',
  throwAway: (title) => `Throw away "${title}"?`,
  // The number stands in brackets so that no word has to agree with it: “(1)” and “(12)” both read
  // well, in every language here.
  forgetAll: (count) => `Forget everything that I remember about you (${count})?`,
  yesThrow: 'Yes, throw it away',
  keepIt: 'Keep it',
  thrown: 'Thrown away.',
  kept: 'Kept it — nothing thrown away.',
  // The comma belongs to the optional part. Without a day it reads “is now a goal. You can see
  // it”, with '1 June' it reads “is now a goal, by 1 June. You can see it”.
  goal: (title, day) =>
    `Saved — "${title}" is now a goal${day && `, by ${day}`}. You can see it in Settings under Goals.`,
  idea: (title) => `Saved — "${title}" is in your Ideas.`,
  due: (month, day, thing) => `You mentioned "${month}" — shall I set the ${thing} to ${day}?`,
  yes: 'Yes',
  noDate: 'No date',
  temporary: 'This is a temporary chat, so I keep nothing of it. Say it in another chat, and I will.',
}

/**
 * The keys have to be the codes that `tongueOf` returns. The type promises a table for any string,
 * though one that isn't listed gives undefined when the code runs. “Settings”, “Memory”, “Tasks”,
 * “Goals” and “Ideas” stay English in all the tables.
 */
const replies: Readonly<Record<string, Replies>> = {
  en: english,
  de: {
    // Its verb stands last there: "… dass Anna im Mai Geburtstag hat".
    remembered(what, said) {
      // Looks for the clause without regard to capitals, and takes its last place in the message.
      // In “Merk dir, dass Ann Schach spielt” it begins at 10. Where the user wrote no “dass”
      // right before `what`, this is -1.
      const at = said.toLowerCase().lastIndexOf(`dass ${what.toLowerCase()}`)
      // Cuts the clause from the message as it was typed, so its capitals survive: from 10, with 5
      // signs for “dass ” and 17 for “Ann Schach spielt”, up to 32. A place of 0 is a find too,
      // hence the test for less than 0. Without a find the order of words may not suit “dass”, and
      // a colon is used.
      return at < 0 ? `Ich merke mir: ${what}` : `Ich merke mir, ${said.slice(at, at + 'dass '.length + what.length)}.`
    },
    forgotten: (what) => `Vergessen: ${what}`,
    unknown: 'Davon weiß ich nichts. Was ich von dir weiß, steht in Settings unter Memory.',
    secret: 'Passwörter und Schlüssel merke ich mir nicht.',
    secretKept: (title) =>
      `Steht jetzt als „${title}“ in deinen Notizen, und kein KI-Modell bekommt es zu sehen. Frag mich danach, dann zeige ich es dir.`,
    secretShown: (title) => `„${title}“, aus deinen Notizen:`,
    secretLost: 'Das habe ich gestrichen und weiß es nicht mehr. Sag es mir bitte noch einmal.',
    known: 'Das weiß ich von dir:',
    nothing: 'Ich weiß noch nichts von dir. Erzähl mir etwas, und ich merke es mir fürs nächste Mal.',
    told: '(von dir)',
    fromFile: '(aus einer Datei)',
    ofChat: 'Was ich von diesem Chat behalten habe:',
    where: 'In Settings → Memory steht, woher ich es weiß. Dort kannst du es ändern oder löschen.',
    noted: (title) => `Gespeichert als „${title}“.`,
    added: (title) => `Steht jetzt in „${title}“.`,
    changed: (title) => `„${title}“ ist geändert.`,
    renamed: (before, now) => `„${before}“ heißt jetzt „${now}“.`,
    there: (title) => `Das steht schon in „${title}“.`,
    absent: (what, title) => `„${what}“ steht nicht auf „${title}“:`,
    // `type` is dropped here and in the five tables below, so only English shows it. `day` follows
    // “am”, and must be a date such as “3. Mai”: a word like “morgen” wouldn't fit.
    tracking: (title, day) =>
      `„${title}“ steht jetzt bei deinen Aufgaben${day && `, fällig am ${day}`}. Du findest es unter Tasks.`,
    closed: (title) => `„${title}“ ist erledigt.`,
    reached: (title) => `„${title}“ ist geschafft.`,
    progress: (title) => `Eingetragen bei „${title}“.`,
    notes: 'Deine Notizen:',
    goals: 'Deine Ziele:',
    tasks: 'Deine Aufgaben:',
    noNotes: 'Du hast noch keine Notizen. Sag mir eine, und ich hebe sie auf.',
    noGoals: 'Du hast noch keine Ziele. Sag mir eins, und ich hebe es auf.',
    noTasks: 'Du hast gerade keine Aufgaben. Sag mir eine, und ich hebe sie auf.',
    throwAway: (title) => `„${title}“ wegwerfen?`,
    forgetAll: (count) => `Alles vergessen, was ich über dich weiß (${count})?`,
    yesThrow: 'Ja, wegwerfen',
    keepIt: 'Behalten',
    thrown: 'Weggeworfen.',
    kept: 'Es bleibt, wie es ist.',
    goal: (title, day) => `„${title}“ ist jetzt ein Ziel${day && `, bis ${day}`}. Du findest es unter Goals.`,
    idea: (title) => `„${title}“ steht jetzt bei deinen Ideen, unter Ideas.`,
    // `thing` is dropped here and in the tables below, which speak of a date in general. That
    // spares them its gender and case.
    due: (month, day) => `Soll ich für „${month}“ den ${day} als Datum nehmen?`,
    yes: 'Ja',
    noDate: 'Ohne Datum',
    temporary: 'Von einem temporären Chat behalte ich nichts. Sag es in einem anderen, dann tue ich es.',
  },
  es: {
    // Like English, this and the later tables set `what` behind a colon and ignore `said`. Only
    // German has to rebuild the clause.
    remembered: (what) => `Lo recordaré: ${what}`,
    forgotten: (what) => `Olvidado: ${what}`,
    unknown: 'De eso no recuerdo nada. Lo que sé de ti está en Settings, en Memory.',
    secret: 'No guardo contraseñas ni claves en mi memoria.',
    secretKept: (title) =>
      `Guardado como «${title}» en tus notas, donde ningún modelo de IA lo ve. Pregúntame y te lo muestro.`,
    secretShown: (title) => `«${title}», de tus notas:`,
    secretLost: 'Lo he tachado y ya no lo sé. Dímelo otra vez, por favor.',
    known: 'Esto es lo que recuerdo de ti:',
    nothing: 'Todavía no sé nada de ti. Cuéntame algo y lo recordaré la próxima vez.',
    told: '(me lo dijiste)',
    fromFile: '(de un archivo)',
    ofChat: 'Lo que recuerdo de este chat:',
    where: 'En Settings → Memory ves de dónde lo sé, y puedes corregirlo o borrarlo.',
    noted: (title) => `Guardado como «${title}».`,
    added: (title) => `Añadido a «${title}».`,
    changed: (title) => `«${title}» está actualizado.`,
    renamed: (before, now) => `«${before}» se llama ahora «${now}».`,
    there: (title) => `Eso ya está en «${title}».`,
    absent: (what, title) => `«${what}» no está en «${title}»:`,
    // “La encuentras” agrees with “tareas” and not with the title, so the sentence holds for any
    // title.
    tracking: (title, day) => `«${title}» está entre tus tareas${day && `, para el ${day}`}. La encuentras en Tasks.`,
    // “Terminada” goes with “tarea”, “conseguida” in `reached` with “meta”. A note is spoken of in
    // the masculine, as in “guardado” and “actualizado”.
    closed: (title) => `«${title}» está terminada.`,
    reached: (title) => `«${title}» está conseguida.`,
    progress: (title) => `Anotado en «${title}».`,
    notes: 'Tus notas:',
    goals: 'Tus metas:',
    tasks: 'Tus tareas:',
    noNotes: 'Aún no tienes notas. Dime una y la guardo.',
    noGoals: 'Aún no tienes metas. Dime una y la guardo.',
    noTasks: 'Ahora no tienes tareas. Dime una y la guardo.',
    throwAway: (title) => `¿Tirar «${title}»?`,
    forgetAll: (count) => `¿Olvido todo lo que sé de ti (${count})?`,
    yesThrow: 'Sí, tirarla',
    keepIt: 'Conservarla',
    thrown: 'Tirada.',
    kept: 'Se queda como está.',
    goal: (title, day) => `«${title}» ya es una meta${day && `, hasta el ${day}`}. La encuentras en Goals.`,
    idea: (title) => `«${title}» está entre tus ideas, en Ideas.`,
    due: (month, day) => `¿Pongo como fecha, por «${month}», el ${day}?`,
    yes: 'Sí',
    noDate: 'Sin fecha',
    temporary: 'De un chat temporal no guardo nada. Dilo en otro chat y lo haré.',
  },
  fr: {
    // French puts a blank before a colon or question mark and inside its quotation marks. The
    // whole table keeps to that.
    remembered: (what) => `Je m'en souviendrai : ${what}`,
    forgotten: (what) => `Oublié : ${what}`,
    unknown: 'Je ne me souviens de rien à ce sujet. Ce que je sais de toi est dans Settings, sous Memory.',
    secret: 'Je ne retiens ni mots de passe ni clés.',
    secretKept: (title) =>
      `Enregistré sous « ${title} » dans tes notes, où aucun modèle d’IA ne le voit. Demande-le-moi, et je te le montre.`,
    secretShown: (title) => `« ${title} », dans tes notes :`,
    secretLost: 'Je l’ai masqué et je ne le connais plus. Redis-le-moi, s’il te plaît.',
    known: 'Voici ce que je sais de toi :',
    nothing: "Je ne sais encore rien de toi. Raconte-moi quelque chose, et je m'en souviendrai.",
    told: '(tu me l’as dit)',
    fromFile: "(d'un fichier)",
    ofChat: 'Ce que je retiens de cette conversation :',
    where: "Settings → Memory montre d'où je le sais. Tu peux l'y corriger ou l'effacer.",
    noted: (title) => `Enregistré sous « ${title} ».`,
    added: (title) => `Ajouté à « ${title} ».`,
    changed: (title) => `« ${title} » est à jour.`,
    renamed: (before, now) => `« ${before} » s'appelle maintenant « ${now} ».`,
    there: (title) => `Cela figure déjà dans « ${title} ».`,
    absent: (what, title) => `« ${what} » n'est pas sur « ${title} » :`,
    // “Tu la trouves” speaks of a “tâche”, and “Tu le trouves” in `goal` of an “objectif”. The two
    // endings can't be exchanged.
    tracking: (title, day) =>
      `« ${title} » est parmi tes tâches${day && `, pour le ${day}`}. Tu la trouves sous Tasks.`,
    closed: (title) => `« ${title} » est terminé.`,
    reached: (title) => `« ${title} » est atteint.`,
    progress: (title) => `Noté pour « ${title} ».`,
    notes: 'Tes notes :',
    goals: 'Tes objectifs :',
    tasks: 'Tes tâches :',
    noNotes: 'Tu n’as pas encore de notes. Dis-m’en une et je la garde.',
    noGoals: 'Tu n’as pas encore d’objectifs. Dis-m’en un et je le garde.',
    noTasks: 'Tu n’as pas de tâches en ce moment. Dis-m’en une et je la garde.',
    throwAway: (title) => `Jeter « ${title} » ?`,
    forgetAll: (count) => `J’oublie tout ce que je sais de toi (${count}) ?`,
    yesThrow: 'Oui, jeter',
    keepIt: 'Garder',
    thrown: 'C’est jeté.',
    kept: 'Rien n’est jeté.',
    goal: (title, day) =>
      `« ${title} » est maintenant un objectif${day && `, d'ici le ${day}`}. Tu le trouves sous Goals.`,
    idea: (title) => `« ${title} » est parmi tes idées, sous Ideas.`,
    due: (month, day) => `Pour « ${month} », je note le ${day} comme date ?`,
    yes: 'Oui',
    noDate: 'Sans date',
    temporary: "Je ne garde rien d'une conversation temporaire. Dis-le dans une autre, et je le ferai.",
  },
  it: {
    remembered: (what) => `Me lo ricorderò: ${what}`,
    forgotten: (what) => `Dimenticato: ${what}`,
    unknown: 'Di questo non ricordo nulla. Quello che so di te sta in Settings, sotto Memory.',
    secret: 'Non tengo a mente password né chiavi.',
    secretKept: (title) =>
      `Salvato come «${title}» tra le tue note, dove nessun modello di IA lo vede. Chiedimelo e te lo mostro.`,
    secretShown: (title) => `«${title}», dalle tue note:`,
    secretLost: 'L’ho cancellato e non lo so più. Dimmelo ancora una volta, per favore.',
    known: 'Ecco che cosa ricordo di te:',
    nothing: 'Di te non so ancora nulla. Raccontami qualcosa, e la prossima volta lo ricorderò.',
    told: '(me lo hai detto tu)',
    fromFile: '(da un file)',
    ofChat: 'Che cosa ricordo di questa chat:',
    where: 'In Settings → Memory vedi da dove lo so, e puoi correggerlo o cancellarlo.',
    noted: (title) => `Salvato come «${title}».`,
    added: (title) => `Aggiunto a «${title}».`,
    changed: (title) => `«${title}» è aggiornato.`,
    renamed: (before, now) => `«${before}» ora si chiama «${now}».`,
    there: (title) => `C’è già in «${title}».`,
    absent: (what, title) => `«${what}» non è in «${title}»:`,
    // The day follows “per il” here and a bare “entro” in `goal`. It is put in unchanged, so its
    // form has to suit both, and nothing in these tables translates a day: it must come in the
    // right language.
    tracking: (title, day) => `«${title}» è tra le tue attività${day && `, per il ${day}`}. La trovi in Tasks.`,
    closed: (title) => `«${title}» è fatto.`,
    reached: (title) => `«${title}» è raggiunto.`,
    progress: (title) => `Annotato per «${title}».`,
    notes: 'Le tue note:',
    goals: 'I tuoi obiettivi:',
    tasks: 'Le tue attività:',
    noNotes: 'Non hai ancora note. Dimmene una e la conservo.',
    noGoals: 'Non hai ancora obiettivi. Dimmene uno e lo conservo.',
    noTasks: 'Al momento non hai attività. Dimmene una e la conservo.',
    throwAway: (title) => `Buttare via «${title}»?`,
    forgetAll: (count) => `Dimentico tutto quello che so di te (${count})?`,
    yesThrow: 'Sì, butta via',
    keepIt: 'Tieni',
    thrown: 'Buttato via.',
    kept: 'Resta tutto com’è.',
    goal: (title, day) => `«${title}» ora è un obiettivo${day && `, entro ${day}`}. Lo trovi in Goals.`,
    idea: (title) => `«${title}» è tra le tue idee, in Ideas.`,
    due: (month, day) => `Per «${month}» metto come data il ${day}?`,
    yes: 'Sì',
    noDate: 'Senza data',
    temporary: 'Di una chat temporanea non conservo nulla. Dillo in un’altra, e lo farò.',
  },
  pt: {
    // Portuguese addresses the user as “você”, while the German, Spanish, French and Italian
    // tables use the familiar “du”, “tú” or “tu”.
    remembered: (what) => `Vou lembrar: ${what}`,
    forgotten: (what) => `Esquecido: ${what}`,
    unknown: 'Disso não lembro nada. O que sei de você está em Settings, em Memory.',
    secret: 'Não guardo senhas nem chaves na memória.',
    secretKept: (title) =>
      `Salvo como “${title}” nas suas notas, onde nenhum modelo de IA o vê. Pergunte-me e eu mostro.`,
    secretShown: (title) => `“${title}”, das suas notas:`,
    secretLost: 'Risquei isso e já não sei o que era. Diga-me mais uma vez, por favor.',
    known: 'Isto é o que lembro de você:',
    nothing: 'Ainda não sei nada de você. Conte-me algo, e vou lembrar da próxima vez.',
    told: '(você me disse)',
    fromFile: '(de um arquivo)',
    ofChat: 'O que lembro desta conversa:',
    where: 'Em Settings → Memory você vê de onde sei isso, e pode corrigir ou apagar.',
    noted: (title) => `Salvo como “${title}”.`,
    added: (title) => `Adicionado a “${title}”.`,
    changed: (title) => `“${title}” está atualizado.`,
    renamed: (before, now) => `“${before}” agora se chama “${now}”.`,
    there: (title) => `Isso já está em “${title}”.`,
    absent: (what, title) => `“${what}” não está em “${title}”:`,
    tracking: (title, day) =>
      `“${title}” está entre as suas tarefas${day && `, para ${day}`}. Você a encontra em Tasks.`,
    // Feminine for “tarefa”, as “alcançada” in `reached` is for “meta”.
    closed: (title) => `“${title}” está concluída.`,
    reached: (title) => `“${title}” foi alcançada.`,
    progress: (title) => `Anotado em “${title}”.`,
    notes: 'Suas notas:',
    goals: 'Suas metas:',
    tasks: 'Suas tarefas:',
    noNotes: 'Você ainda não tem notas. Diga uma e eu guardo.',
    noGoals: 'Você ainda não tem metas. Diga uma e eu guardo.',
    noTasks: 'Você não tem tarefas agora. Diga uma e eu guardo.',
    throwAway: (title) => `Jogar fora “${title}”?`,
    forgetAll: (count) => `Esqueço tudo o que sei de você (${count})?`,
    yesThrow: 'Sim, jogar fora',
    keepIt: 'Manter',
    thrown: 'Jogado fora.',
    kept: 'Fica tudo como está.',
    // No article stands before the day, here or in `tracking` and `due`, so it may come without
    // one.
    goal: (title, day) => `“${title}” agora é uma meta${day && `, até ${day}`}. Você a encontra em Goals.`,
    idea: (title) => `“${title}” está entre as suas ideias, em Ideas.`,
    due: (month, day) => `Para “${month}”, coloco como data ${day}?`,
    yes: 'Sim',
    noDate: 'Sem data',
    temporary: 'De uma conversa temporária não guardo nada. Diga em outra, e eu guardo.',
  },
  zh: {
    // Chinese sentences use full-width punctuation, also for the brackets in `told`, `fromFile`
    // and `forgetAll`.
    remembered: (what) => `我会记住：${what}`,
    forgotten: (what) => `已忘记：${what}`,
    unknown: '这件事我没有记录。我知道的关于你的内容在 Settings 的 Memory 中。',
    secret: '我不会记住密码或密钥。',
    secretKept: (title) => `已保存到你的笔记“${title}”，任何 AI 模型都看不到。需要时问我，我会显示给你。`,
    secretShown: (title) => `笔记“${title}”：`,
    secretLost: '我已把它划掉，不再知道内容了。请再告诉我一次。',
    known: '我记得关于你的这些：',
    nothing: '我还不了解你。告诉我一些事，我下次就会记得。',
    told: '（你告诉我的）',
    fromFile: '（来自文件）',
    ofChat: '我对这次聊天的记忆：',
    where: '在 Settings → Memory 中可以看到每条内容的来源，也可以更正或删除。',
    noted: (title) => `已保存为“${title}”。`,
    added: (title) => `已添加到“${title}”。`,
    changed: (title) => `“${title}”已更新。`,
    renamed: (before, now) => `“${before}”现在叫“${now}”。`,
    there: (title) => `“${title}”里已经有了。`,
    // The title comes first in this sentence though it is the second argument. Its own kind of
    // brackets keeps it apart from `what`, which stands in quotation marks.
    absent: (what, title) => `「${title}」里没有“${what}”：`,
    // The comma before the day belongs to the optional part, the one behind it doesn't. So there
    // is one comma without a day and two with it, and never two in a row.
    tracking: (title, day) => `“${title}”已加入你的任务${day && `，截止 ${day}`}，可以在 Tasks 中查看。`,
    closed: (title) => `“${title}”已完成。`,
    reached: (title) => `“${title}”已达成。`,
    progress: (title) => `已记入“${title}”。`,
    notes: '你的笔记：',
    goals: '你的目标：',
    tasks: '你的任务：',
    noNotes: '你还没有笔记。告诉我一条，我会保存。',
    noGoals: '你还没有目标。告诉我一个，我会保存。',
    noTasks: '你现在没有任务。告诉我一个，我会保存。',
    throwAway: (title) => `要丢弃“${title}”吗？`,
    forgetAll: (count) => `要忘掉我记住的关于你的一切吗（${count}）？`,
    yesThrow: '是的，丢弃',
    keepIt: '保留',
    thrown: '已丢弃。',
    kept: '没有丢弃任何内容。',
    goal: (title, day) => `“${title}”现在是一个目标${day && `，期限 ${day}`}，可以在 Goals 中查看。`,
    idea: (title) => `“${title}”已在你的 Ideas 中。`,
    // No blanks surround the day: '5月31日' gives “日期定为5月31日吗？”.
    due: (month, day) => `你提到“${month}”，日期定为${day}吗？`,
    yes: '好的',
    noDate: '不设日期',
    temporary: '这是临时聊天，我不会保留其中的内容。请在其他聊天里告诉我。',
  },
}

/** In the language of what the user has said. */
export function repliesTo(said: string): Replies {
  // The fallback answers for a language that `tongueOf` may name and that has no table. For
  // `remembered`, pass the same message again, as German searches it for its clause.
  return replies[tongueOf(said)] ?? english
}
