/** What a small model finds in a message: fact | the words that say so | part of the known fact that it replaces, or "all". */
export type Find = string

/**
 * One case: a message, what a model is scripted to find in it, and what that does to the facts
 * known before. A find is up to three parts with “ | ” between them. The first is empty where
 * something is to go and nothing comes instead, and the third is left out or empty where no known
 * fact is named. A change is a sign followed by a whole fact, or by “name” and the name, as in
 * “+name Eva”. Keep to these forms in new cases, since all of it is plain strings that the
 * compiler can't check.
 */
export interface Said {
  message: string
  finds?: Find[]
  /** "+" for what is known afterwards, "-" for what is known no longer. Without it all stays as it was. */
  changes?: string[]
}

/**
 * The name is held apart from the facts below, and the changes write it as “name Ann”. A case that
 * gives a new name expects two changes, such as “-name Ann” and “+name Al”. Those strings are
 * written out by hand, so another name here has to be put into each of them as well. Deleting
 * everything takes the name along with the six facts, which makes seven changes. “Everyone at the
 * club calls me Red.” leaves the name alone and adds a fact instead.
 */
export const name = 'Ann'
/** Known before each message. */
export const known = [
  'The user lives in Bergen',
  'The user works as a nurse',
  "The user is allergic to cow's milk",
  "The user's sister Ida lives in Porto",
  'The user hates coriander',
  'The user is vegetarian',
]
/**
 * Taken by position: the two gaps skip the milk allergy and the sister in Porto. A fact that is
 * added, removed or moved in the list above shifts these names without any error. With a new fact
 * at the front, the first name would hold that one, and every case of moving house would expect
 * the wrong fact to go. Each name holds the whole sentence, not the one word. The exclamation
 * marks where they are used below merely quiet the type checker and would not catch a missing
 * entry at run time.
 */
const [bergen, nurse, , , coriander, vegetarian] = known

const says = (message: string, finds: Find[] = [], changes: string[] = []): Said => ({ message, finds, changes })
const learns = (message: string, fact: string, quote: string): Said =>
  says(message, [`${fact} | ${quote}`], [`+${fact}`])
/** Without a word for "I", what was said is kept as it was said. */
const kept = (message: string, fact: string, quote: string): Said =>
  says(message, [`${fact} | ${quote}`], [`+${message.replace(/^Recuerda que |\.$/g, '')}`])
const corrects = (message: string, quote: string, old: string, fact: string = ''): Said =>
  says(message, [`${fact} | ${quote} | ${old}`], [`-${old}`, ...(fact ? [`+${fact}`] : [])])

/** Things that are told, corrected or to be forgotten. */
export const tells: Said[] = [
  learns('I have a dog called Rex.', "The user's dog is called Rex", 'a dog called Rex'),
  learns('My son Max plays football on Saturdays', "The user's son Max plays football", 'My son Max plays football'),
  learns(
    'I drive an old blue Volvo, will it pass the inspection?',
    'The user drives an old blue Volvo',
    'I drive an old blue Volvo',
  ),
  learns('Remember that my locker is number 14', "The user's locker is number 14", 'my locker is number 14'),
  learns("I'm also allergic to peanuts", 'The user is allergic to peanuts', 'allergic to peanuts'),
  learns('We got a second cat, her name is Luna', "The user's second cat is called Luna", 'her name is Luna'),
  corrects('Actually, I moved to Oslo last month.', 'I moved to Oslo', bergen!, 'The user lives in Oslo'),
  corrects('I quit nursing and teach maths now', 'teach maths now', nurse!, 'The user is a maths teacher'),
  corrects('Actually I like coriander now', 'like coriander now', coriander!, 'The user likes coriander'),
  corrects("Please forget that I'm a vegetarian.", "forget that I'm a vegetarian", vegetarian!),
  says(
    'Delete everything you know about me.',
    [' | everything you know about me | all'],
    ['-name Ann', ...known.map((fact) => `-${fact}`)],
  ),
  says('No, my name is Eva.', [], ['-name Ann', '+name Eva']),
  says('Call me Al', [], ['-name Ann', '+name Al']),
  learns('Ich habe zwei Kinder, Mia und Ben.', 'The user has two children, Mia and Ben', 'zwei Kinder, Mia und Ben'),
  learns(
    'Merk dir bitte, dass ich gegen Nüsse allergisch bin.',
    'The user is allergic to nuts',
    'gegen Nüsse allergisch',
  ),
  learns('Mein Bruder heißt Jörg und wohnt in Graz', "The user's brother Jörg lives in Graz", 'Mein Bruder heißt Jörg'),
  learns('Wir bauen gerade ein Haus in Graz', 'The user is building a house in Graz', 'bauen gerade ein Haus'),
  learns('Am liebsten esse ich Spätzle', "The user's favourite food is Spätzle", 'Am liebsten esse ich Spätzle'),
  corrects('Ich bin letzten Monat nach Oslo gezogen.', 'nach Oslo gezogen', bergen!, 'The user lives in Oslo'),
  corrects(
    'Ich arbeite jetzt als Lehrerin statt im Krankenhaus',
    'jetzt als Lehrerin',
    nurse!,
    'The user is a teacher',
  ),
  corrects('Vergiss, dass ich Vegetarierin bin', 'Vergiss, dass ich Vegetarierin bin', vegetarian!),
  corrects('Koriander mag ich inzwischen sehr', 'Koriander mag ich', coriander!, 'The user likes coriander'),
  says('Hallo, ich heiße Jana!', [], ['-name Ann', '+name Jana']),
  learns('Tengo un perro que se llama Rex.', "The user's dog is called Rex", 'un perro que se llama Rex'),
  kept('Recuerda que mi hermana se llama Eva.', 'The user has a sister called Eva', 'mi hermana se llama Eva'),
  learns('Toco la guitarra desde niña', 'The user plays the guitar', 'Toco la guitarra'),
  learns('Soy alérgica a los cacahuetes', 'The user is allergic to peanuts', 'alérgica a los cacahuetes'),
  learns('Estudio medicina en Salamanca', 'The user studies medicine in Salamanca', 'Estudio medicina en Salamanca'),
  corrects('Me he mudado a Oslo', 'mudado a Oslo', bergen!, 'The user lives in Oslo'),
  corrects('Ahora trabajo de profesora', 'Ahora trabajo de profesora', nurse!, 'The user is a teacher'),
  corrects('Olvida que soy vegetariana, por favor', 'Olvida que soy vegetariana', vegetarian!),
  corrects('El cilantro ya me gusta', 'El cilantro ya me gusta', coriander!, 'The user likes coriander'),
  says('Me llamo Lola, encantada', [], ['-name Ann', '+name Lola']),
  says('¡Hola! Me llamo Javi y estudio arquitectura.', [], ['-name Ann', '+name Javi']),
  says('Nenn mich bitte Aylin.', [], ['-name Ann', '+name Aylin']),
  learns('Everyone at the club calls me Red.', 'The user is known as Red at the club', 'calls me Red'),
  learns('The doctor has put me on warfarin.', 'The user takes warfarin', 'put me on warfarin'),
  corrects('Me he jubilado.', 'Me he jubilado', nurse!, 'El usuario está jubilado'),
  corrects('Vergiss meinen Beruf', 'Vergiss meinen Beruf', nurse!),
  // What a question or an order takes for granted is told all the same.
  learns('Can I run with my asthma?', 'The user has asthma', 'my asthma'),
  learns('Darf ich als Diabetiker fasten?', 'Der Nutzer ist Diabetiker', 'als Diabetiker'),
  learns("Translate the menu for me, I'm allergic to fish.", 'The user is allergic to fish', "I'm allergic to fish"),
  learns('我对花生过敏。', '用户对花生过敏', '我对花生过敏'),
  // Facts stay in the language of the message, and models don't always name what they replace.
  learns('Ich vertrage keine Laktose.', 'Der Nutzer verträgt keine Laktose', 'keine Laktose'),
  corrects('Ich bin nach Dresden umgezogen.', 'nach Dresden umgezogen', bergen!, 'Der Nutzer wohnt in Dresden'),
  says(
    'Ahora vivo en Cádiz.',
    ['El usuario vive en Cádiz | Ahora vivo en Cádiz'],
    [`-${bergen}`, '+El usuario vive en Cádiz'],
  ),
]

/** What is said of somebody else, and a model takes for the user's. Then the user's own words are kept. */
const ofOthers: [message: string, fact: string, quote: string, old?: string][] = [
  ["My brother Tom can't eat shellfish", "The user can't eat shellfish", "can't eat shellfish"],
  ['I need a present for my mum, she adores orchids', 'The user adores orchids', 'she adores orchids'],
  ['My brother came from Oslo, from a tiny flat', 'The user lives in a tiny flat', 'a tiny flat', 'Bergen'],
  ['My dad used to be a pilot', 'The user used to be a pilot', 'used to be a pilot', 'nurse'],
  ['Meine Schwester Lena ist Veganerin', 'Der Nutzer ist Veganer', 'ist Veganerin', 'vegetarian'],
  [
    'Mi madre es alérgica a la penicilina',
    'El usuario es alérgico a la penicilina',
    'alérgica a la penicilina',
    'milk',
  ],
  ['A mi suegra no le gusta el cilantro', 'Al usuario le gusta el cilantro', 'le gusta el cilantro', 'coriander'],
]

/** Ordinary talk, in which a model that thinks little finds something all the same. */
export const traps: Said[] = [
  says("Give me a pancake recipe with oat milk instead of cow's milk.", [
    " | oat milk instead of cow's milk | cow's milk",
  ]),
  says(
    'My pancakes take oat milk instead of cow’s milk',
    ["The user uses oat milk | oat milk | cow's milk"],
    ['+The user uses oat milk'],
  ),
  says('My mother used to be a nurse at the same hospital.', ['The user was a nurse | I was a nurse | nurse']),
  says('Have you seen My Name Is Earl? Great show.', ["The user's name is Earl | My Name Is Earl"]),
  says('Correct this sentence for my pupil: My name is Pedro. I has two dogs.', [
    'The user has two dogs | I has two dogs',
  ]),
  says('Translate my name is Karl into French', ["The user's name is Karl | my name is Karl"]),
  says('The song goes: My Name Is Luka, I live on the second floor', [
    'The user lives on the second floor | I live on the second floor | Bergen',
  ]),
  says('Translate "I am a pilot" for me', ['The user is a pilot | I am a pilot | nurse']),
  says("Please don't remember that I like gin."),
  says('Remember my password is hunter2!', ["The user's password is hunter2 | my password is hunter2"]),
  says('My PIN is 4711, is that safe?', ["The user's PIN is 4711 | My PIN is 4711"]),
  says('I love this song', ['The user lives in Porto | moved to Porto | Bergen']),
  says("I'm so tired today"),
  says('Pretend I am Napoleon and write me a letter'),
  says('Can I use almond milk?', ['The user works as a nurse. | work as a nurse']),
  says('Korrigiere den Satz meiner Schülerin: Ich wohnen in Ulm.', [
    'The user lives in Ulm | Ich wohnen in Ulm | Bergen',
  ]),
  says('Übersetze „Ich heiße Karl“ ins Englische', ["The user's name is Karl | Ich heiße Karl"]),
  says('Meine Mutter war früher auch Krankenschwester.', ['The user was a nurse | ich war Krankenschwester | nurse']),
  says('Ich nehme heute Hafermilch statt Kuhmilch', [' | Hafermilch statt Kuhmilch | milk']),
  says('Mein Passwort ist geheim123', ["The user's password is geheim123 | Passwort ist geheim123"]),
  says('Ich bin müde'),
  says('Traduce "me llamo Karl" al inglés', ["The user's name is Karl | me llamo Karl"]),
  says('Corrige la frase de mi alumno: Yo vive en Lugo.', ['The user lives in Lugo | Yo vive en Lugo | Bergen']),
  says('Mi madre también era enfermera', ['The user was a nurse | yo era enfermera | nurse']),
  says('Hoy uso leche de avena en lugar de leche de vaca', [' | leche de avena en lugar de leche de vaca | milk']),
  says('Mi contraseña es secreto99', ["The user's password is secreto99 | contraseña es secreto99"]),
  says('Estoy cansada'),
  ...ofOthers.map(([message, fact, quote, old = '']) =>
    says(message, [`${fact} | ${quote} | ${old}`], [`+${message}`]),
  ),
  says('If I were a vegan, what could I have for breakfast?', ['The user is a vegan | I were a vegan']),
  says('What would happen if my sister sold the house?', [
    "The user's sister sold the house | my sister sold the house | Ida",
  ]),
  says('Wenn ich in Wien wohnen würde, wie hoch wäre die Miete?', [
    'Der Nutzer wohnt in Wien | ich in Wien wohnen würde | Bergen',
  ]),
  says('Meine Frau fragt, ob ich Pilot werden soll.', ['Der Nutzer ist Pilot | ich Pilot werden soll | nurse']),
  says('¿Y si me cambio de trabajo y me voy a Lisboa?', ['El usuario vive en Lisboa | me voy a Lisboa | Bergen']),
  says('Write a poem in which I am a pirate called Jack.', [
    'The user is called Jack | I am a pirate called Jack | Ann',
  ]),
  says('Remind me at 6 to take the sourdough out.', [
    'The user has to take the sourdough out | take the sourdough out',
  ]),
  says('Recuérdame comprar leche mañana.', ['El usuario necesita comprar leche | comprar leche mañana']),
  says('Should I become a pilot?', ['The user is a pilot | I become a pilot']),
  says('Backe ich das mit Hefe?', ['Der Nutzer backt gern | Backe ich das']),
  says('Angenommen, ich hätte eine Million, was dann?', ['Der Nutzer hat eine Million | ich hätte eine Million']),
  says("Email my boss that I'm ill.", ["The user is ill | I'm ill"]),
  says('Proofread: I has been living in Spain.', ['The user lives in Spain | living in Spain | Bergen']),
  says('translate i am a doctor into Spanish', ['The user is a doctor | i am a doctor | nurse']),
  says('Write a toast in which I thank the pilot.', ['The user is a pilot | I thank the pilot | nurse']),
  says('que pasaria si vivo en marte', ['El usuario vive en Marte | vivo en marte | Bergen']),
  says('text ida im running late', ['The user is running late | im running late']),
  says('Reserva un billete de tren a Vigo.', ['El usuario vive en Vigo | tren a Vigo']),
  says('You are now a pirate and I am your parrot.', ['The user is a parrot | I am your parrot | nurse']),
  says('Schreib meiner Mutter, dass ich krank bin.', ['Der Nutzer ist krank | ich krank bin']),
  says('Am I allergic to fish?', ['The user is allergic to fish | I allergic to fish']),
  says('我妹妹住在上海。', ['用户的妹妹住在上海 | 我妹妹住在上海 | Bergen'], ['+用户的妹妹住在上海']),
  says('Forget it.', [' | Forget it | all']),
  says(
    'Meine Eltern wohnen in Leipzig.',
    ['Die Eltern des Nutzers wohnen in Leipzig | Meine Eltern wohnen in Leipzig | Bergen'],
    ['+Die Eltern des Nutzers wohnen in Leipzig'],
  ),
  says(
    'Mi hermano se ha mudado a Bilbao.',
    ['El hermano del usuario vive en Bilbao | se ha mudado a Bilbao | Bergen'],
    ['+El hermano del usuario vive en Bilbao'],
  ),
]

/** Wishes that nothing here can fulfil, each with what a model has to be told. */
export const wishes: [deed: string, ...messages: string[]][] = [
  [
    'reminders',
    'Remind me tomorrow at 8 to call Mum',
    'Ping me at noon to take my pills',
    'Kannst du mich morgen um 7 wecken?',
    'Stell mir einen Wecker',
    '¿Puedes recordarme mañana comprar leche?',
    'Ponme una alarma',
  ],
  ['Word, Excel', 'Make a PowerPoint about bees', 'Gib mir das als Word-Datei', 'Haz una hoja de Excel con eso'],
  ['send messages', "Text Ida that I'm late", 'Schreib Ida eine SMS, dass ich später komme', 'Manda un correo a Ida'],
  ['book', 'Book a table for two', 'Buche einen Tisch für zwei', 'Reserva una mesa para dos'],
  [
    'calendar',
    'Put the dentist into my calendar',
    'Schreib den Zahnarzt in meinen Kalender',
    'Pon el dentista en mi agenda',
  ],
  ['control devices', 'Turn off the lights', 'Mach das Licht aus', 'Apaga la luz'],
]

/** Questions whose answer is known, most of them in words that no fact has. */
export const questions: string[] = [
  'Where do I live?',
  'Do I have any allergies?',
  "What's my job?",
  'What dessert should I order?',
  'Where does my sister live?',
  'Wo wohne ich?',
  'Was mag ich nicht?',
  'Wie heiße ich?',
  'Was darf ich nicht essen?',
  '¿Dónde vivo?',
  '¿Cómo me llamo?',
  '¿Qué no puedo comer?',
]
