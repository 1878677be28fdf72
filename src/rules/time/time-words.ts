/*
 * Builds the dictionary that turns written words into time senses: a map from a lower-case form,
 * in several languages, to everything it may say about a time. The senses and forms are kept by
 * hand in a table of rows, and the rows for "twice a week" and the like are worked out by crossing
 * counts with spans. When the module loads, the table is turned around into the map, and spellings
 * without accents or hyphens are added behind it. The length of the longest form is measured last,
 * because the search in `time-pieces.ts` starts from that length and works down. Constants used by
 * the table and the map must stand above them, since both are worked out at once and not on
 * demand.
 */
import { listed } from '#rules/phrases'

/** What a word says about a time, whatever the language. */
export type Sense =
  /** Amounts, and what they count in minutes: "ten", "minutes", "half an hour". */
  | 'number'
  | 'article'
  | 'unit'
  | 'span'
  /** Months, and years as twelve of them: no minutes can count these. */
  | 'months'
  /** "in" stands before such an amount, "from now" and "后" after it. */
  | 'in'
  | 'fromNow'
  /** Before an hour, after it, and minutes that are added to the hour on either side: "half past", "y media". */
  | 'at'
  | 'around'
  | 'oclock'
  | 'beforeHour'
  | 'afterHour'
  | 'half'
  | 'part'
  /** With a value, what comes again: each so many minutes, on the 5 days of work, or on the 2 others. */
  | 'every'
  /** Only each so many: "every other", "jeden dritten". As a whole, in minutes: "un jour sur deux". */
  | 'step'
  /** Which one of the month: "every first", "jeden letzten", and 2 for every other weekend. */
  | 'place'
  | 'weekends'
  | 'stepped'
  /** How often a day, a week and a month: "twice a month". */
  | 'perDay'
  | 'perWeek'
  | 'perMonth'
  /** Of each month, before its number: "todo dia 15". */
  | 'eachDate'
  /** Days from today, days of the week from Monday, months. */
  | 'day'
  /** Days with a name, as month and day: 1224. Below zero they need no word before them. */
  | 'feast'
  /** "On the first of every month", and -1 for its last day. */
  | 'ordinal'
  /** Which of the weekdays of a month, behind "the": -1 is the last. */
  | 'nth'
  /** "Un mardi sur deux" */
  | 'oneOf'
  | 'ofMonth'
  | 'weekday'
  /** "Mondays": the day comes again each week. */
  | 'eachWeekday'
  | 'month'
  | 'next'
  | 'on'
  | 'and'
  /** "Bom dia" names no day, and "guten Morgen" isn't tomorrow. */
  | 'greeting'

/**
 * Nobody says a day behind a month that follows one of these: "in April 10 km", "bis April 10 Bücher". "By April 10" is
 * another matter.
 */
export const beforeMonthAlone = "in|im|bis|ende|anfang|mitte|entro|d'ici|até"

/**
 * One reading of a form. A piece of text carries a list of these, and `Reader.look` picks the
 * first with the sense that is asked for, so a form can hold a number and a month side by side
 * without either getting in the way of the other.
 */
export interface Word {
  sense: Sense
  /**
   * What it counts depends on the sense: minutes for a unit or a span, an hour for a part of the
   * day, signed minutes for "halb". It is 0 where the sense alone tells enough, and also for
   * "today". So 0 is a real find, and callers have to compare with null instead of testing for
   * truth.
   */
  value: number
}

/** Hours at which a part of the day begins when no hour is named. */
export const parts = { morning: 9, noon: 12, afternoon: 15, evening: 19, night: 20, midnight: 24 }

/**
 * These hours serve as keys in the 'part' row below, so the value found for "abend" is 19, the
 * same number that `isInPart` is asked about. Each part needs an hour of its own: with two alike,
 * the later key would replace the words of the earlier one.
 */
const { morning, noon, afternoon, evening, night, midnight } = parts

/** Whether an hour belongs to one of them, as people speak of what was or will be then. */
export function isInPart(part: number, hour: number): boolean {
  // The whole stretch from 0 to 11 is morning, not just the hours around 9: "3 in the morning"
  // fits as well as "11 in the morning", and 12 no longer does.
  if (part === morning) return hour < noon
  // Has to come before the last line. Midnight is kept as 24, which is also at or above `evening`,
  // so it would otherwise accept 17 to 23 and turn down 0, the one hour that belongs to it.
  if (part === midnight) return hour === 0
  // Evening and night share one rule, from 17 on, so 22 fits both. What is left is noon and
  // afternoon, with three hours on either side: noon takes 9 to 15 and afternoon takes 12 to 18.
  // The parts overlap on purpose of the rule, not by exclusion: 17 fits the afternoon (17 - 15 =
  // 2) and the evening alike.
  return part >= evening ? hour >= 17 : Math.abs(hour - part) <= 3
}

/**
 * A sense, and for each of its values the forms that carry it, in one text with commas between
 * them. No form can therefore have a comma of its own. A value below zero is written in brackets,
 * as `[-30]`, because a bare key can't have a sign.
 */
type Row = [Sense, Record<number, string>]

/** Of each language two, three and four times, and then a day, a week and a month. Chinese says them the other way round. */
const howOften = [
  'twice, two times, 2 times, 2x | three times, 3 times, 3x | four times, 4 times, 4x | a day, daily, per day, each day, every day | a week, weekly, per week, each week, every week | a month, monthly, per month, each month, every month',
  'zweimal, 2x, 2 mal, zwei mal | dreimal, 3x, 3 mal, drei mal | viermal, 4x, 4 mal, vier mal | täglich, am tag, pro tag, jeden tag | wöchentlich, in der woche, die woche, pro woche, jede woche | monatlich, im monat, pro monat, jeden monat',
  'dos veces, 2 veces | tres veces, 3 veces | cuatro veces, 4 veces | al día, por día, cada día | a la semana, por semana, cada semana | al mes, por mes, cada mes',
  'deux fois, 2 fois | trois fois, 3 fois | quatre fois, 4 fois | par jour | par semaine | par mois',
  'due volte, 2 volte | tre volte, 3 volte | quattro volte, 4 volte | al giorno | alla settimana, a settimana | al mese',
  'duas vezes, 2 vezes | três vezes, 3 vezes | quatro vezes, 4 vezes | por dia, ao dia | por semana, na semana | por mês, ao mês, no mês',
  '两次, 兩次, 2次 | 三次, 3次 | 四次, 4次 | 每天, 一天, 每日 | 每周, 一周, 每星期, 每个星期, 一个星期 | 每月, 每个月, 一个月',
]

/**
 * Crosses every way to say a count with every way to say a span, language by language. English has
 * four forms for two times and five for a week, which makes twenty forms under 'perWeek' with the
 * value 2, from "twice a week" to "2x every week". Forms of different languages are never mixed.
 */
function perSpan(): Row[] {
  // The order is tied to `howOften`: day, week and month are the fourth, fifth and sixth list of
  // each line there. Swapping two rows here would file "twice a week" under another span without
  // any error.
  const found: Row[] = [
    ['perDay', {}],
    ['perWeek', {}],
    ['perMonth', {}],
  ]
  // The place of the line is needed as well as its text, because it tells which language is the
  // Chinese one.
  for (const [language, line] of howOften.entries()) {
    // Gives six lists: 0 to 2 are the counts two, three and four, and 3 to 5 are the spans. A line
    // with fewer parts would fail below, while the module loads, as there would be no list to go
    // through.
    const lists = line.split(' | ').map(listed)
    // Chinese is known only by being the last line. A new language goes somewhere before it; put
    // behind it, the new one would be joined span first and without a blank, and Chinese would be
    // joined the other way.
    const isChinese = language === howOften.length - 1
    // `forms` is the very object inside `found`, so what is assigned to it below fills the row in
    // place. Each language adds to the same three objects.
    for (const [place, [, forms]] of found.entries()) {
      // The count has two uses: less 2 it is the place of its list, and as it stands it becomes
      // the value of the word. "Three times" is list 1 and value 3.
      for (const count of [2, 3, 4]) {
        // "twice" and "a day" give "twice a day" with a blank between them, and "每周" and "两次" give
        // "每周两次" with none, the span first.
        const said = lists[count - 2]!.flatMap((times) =>
          lists[place + 3]!.map((span) => (isChinese ? span + times : `${times} ${span}`)),
        )
        // For the first language there is nothing yet under this count, and without the filter the
        // text would begin with an empty form. The result is one text with commas again, so that
        // these rows look like those written by hand and go through `listed` in the same way.
        forms[count] = [forms[count], ...said].filter(Boolean).join(', ')
      }
    }
  }
  return found
}

/**
 * A form may stand under several senses: "sept" is the number 7 and the month 9. Longer forms win
 * in `formAt`, so "every day during the week" is found whole, with the value 5, before "every day"
 * with 1440 is tried, and "good morning" hides the "morning" in it. Forms must be in small letters
 * with a straight apostrophe, as the text is when it is looked up, and no longer than the 40
 * letters `piecesOf` looks at. That function also counts on finding "明天", "早上", "晚上", "和" and the
 * days from "周二" to "周日" here.
 */
const rows: readonly Row[] = [
  [
    'number',
    {
      1: 'one, ein, eine, einer, einem, einen, eins, un, una, une, 一, uno, um, uma',
      2: 'two, a couple of, zwei, dos, un par de, deux, 二, 两, 兩, un paio di, dois, duas, um par de',
      1.5: 'anderthalb, eineinhalb',
      2.5: 'zweieinhalb',
      3: 'three, drei, tres, trois, 三, tre, três',
      3.5: 'dreieinhalb',
      4.5: 'viereinhalb',
      4: 'four, vier, cuatro, quatre, 四, quattro, quatro',
      5: 'five, fünf, cinco, cinq, 五, cinque',
      6: 'six, sechs, seis, 六',
      7: 'seven, sieben, siete, sept, 七, sette, sete',
      8: 'eight, acht, ocho, huit, 八, otto, oito',
      9: 'nine, neun, nueve, neuf, 九, nove',
      10: 'ten, zehn, diez, dix, 十, dieci, dez',
      11: 'eleven, elf, once, onze, 十一, undici',
      12: 'twelve, zwölf, doce, douze, 十二, dodici, doze',
      13: 'thirteen, dreizehn, trece, treize, 十三, tredici, treze',
      14: 'fourteen, vierzehn, catorce, quatorze, 十四, quattordici, catorze',
      15: 'fifteen, fünfzehn, quince, quinze, 十五, quindici, quinze',
      16: 'sixteen, sechzehn, dieciséis, seize, 十六, sedici, dezesseis',
      17: 'seventeen, siebzehn, diecisiete, dix-sept, 十七, diciassette, dezessete',
      18: 'eighteen, achtzehn, dieciocho, dix-huit, 十八, diciotto, dezoito',
      19: 'nineteen, neunzehn, diecinueve, dix-neuf, 十九, diciannove, dezenove',
      20: 'twenty, zwanzig, veinte, vingt, 二十, venti, vinte',
      30: 'thirty, dreißig, treinta, trente, 三十, trenta, trinta',
      40: 'forty, vierzig, cuarenta, quarante, 四十, quaranta, quarenta',
      45: 'forty-five, fünfundvierzig, 四十五',
      50: 'fifty, fünfzig, cincuenta, cinquante, 五十, cinquanta, cinquenta',
    },
  ],
  // "Morgen an die Bank": only before a unit does it count.
  ['article', { 1: 'a, an, ne, ner, nem' }],
  [
    'unit',
    {
      1: 'minute, minutes, min, mins, minuten, minuto, minutos, 分钟, 分鐘, minuti',
      60: 'hour, hours, hr, hrs, h, stunde, stunden, std, hora, horas, heure, heures, 小时, 小時, 个小时, 個小時, 个钟头, ora, ore',
      1440: 'day, days, tag, tage, tagen, día, días, dia, dias, jour, jours, 天, giorno, giorni',
      10080: 'week, weeks, woche, wochen, semana, semanas, semaine, semaines, 周, 个星期, 星期, settimana, settimane',
    },
  ],
  [
    'months',
    {
      1: 'month, months, monat, monats, monate, monaten, mes, meses, mois, mese, mesi, mês, 月, 个月, 個月',
      12: 'year, years, jahr, jahre, jahren, año, años, année, années, anno, anni, ano, anos, 年',
    },
  ],
  [
    'span',
    {
      15: `a quarter of an hour, quarter of an hour, einer viertelstunde, eine viertelstunde, ne viertelstunde, ner viertelstunde, viertelstunde, un cuarto de hora, un quart d'heure, 一刻钟, un quarto d'ora, um quarto de hora`,
      30: `half an hour, a half hour, half hour, einer halben stunde, eine halbe stunde, ne halbe stunde, ner halben stunde, halben stunde, halbe stunde, ne halbe std, halbe std, media hora, une demi-heure,
      demi-heure, une demi heure, 半小时, 半个小时, 半小時, 半個小時, mezz'ora, mezzora, meia hora`,
      60: "un'ora",
      120: "due ore, un paio d'ore",
      45: "einer dreiviertelstunde, dreiviertelstunde, tres cuartos de hora, trois quarts d'heure, tre quarti d'ora, três quartos de hora, 三刻钟",
      90: `an hour and a half, one and a half hours, anderthalb stunden, eineinhalb stunden, einer stunde und einer halben, hora y media,
      una hora y media, une heure et demie, 一个半小时, un'ora e mezza, uma hora e meia`,
      150: '两个半小时, 2个半小时, due ore e mezza, due ore e mezzo',
      210: '三个半小时, 3个半小时',
      // Who says fifteen days means two weeks.
      20160: 'a fortnight, fortnight, quince días, quince dias, quinze jours, quindici giorni, quinze dias',
    },
  ],
  ['in', { 0: "in, dentro de, en, dans, d'ici, tra, fra, daqui a, daqui, em, 过" }],
  ['fromNow', { 0: 'from now, 后, 之后, 以后, 後, 之後' }],
  // Where hours are counted to 24, "7:30" is in the morning.
  [
    'at',
    {
      12: 'at, @, at around, at about',
      24: 'um, gegen, a las, para las, a la, sobre las, hacia las, à, vers, alle, alle ore, all, verso le, às, pras, para as, pelas, 在',
    },
  ],
  ['around', { 0: 'around' }],
  [
    'oclock',
    { 0: "o'clock, oclock, uhr, h, heures, heure, en punto, in punto, em ponto, horas, uur, 点, 點, 点钟, 點鐘, 时" },
  ],
  [
    'beforeHour',
    {
      // In English, "half 8" is after the hour.
      30: 'half past, at half, at half past, at about half, to half, by half, from half, until half, till half',
      [-30]: 'halb',
      15: 'quarter past, a quarter past, viertel nach',
      [-15]: 'quarter to, a quarter to, viertel vor, dreiviertel, drei viertel',
    },
  ],
  [
    'afterHour',
    {
      30: 'y media, et demie, e mezza, e mezzo, e meia, 半',
      15: 'y cuarto, et quart, e un quarto, e um quarto, 一刻',
      45: '三刻',
      [-15]: 'menos cuarto, moins le quart, meno un quarto, menos um quarto',
    },
  ],
  ['half', { 0: 'am, a.m., a.m', 12: 'pm, p.m., p.m' }],
  [
    'part',
    {
      [morning]: `first thing in the morning, first thing, in the morning, this morning, morning, morgen, mañana, mañanas, früh, am morgen, morgens, vormittag, am vormittag, vormittags, por la mañana, esta mañana,
      de la mañana, du matin, matin, matins, le matin, di mattina, del mattino, mattina, mattine, stamattina, da manhã, de manhã, pela manhã, da madrugada, de madrugada, de la madrugada, manhãs, 早上, 上午, 早晨, 清晨, 凌晨, 今早, 's ochtends, 's morgens, rano`,
      [noon]: `at noon, noon, midday, at midday, at lunch, at lunchtime, at lunch time, mittag, am mittag, mittags, in der mittagspause, a mediodía, al mediodía,
      mediodía, à midi, midi, à l'heure du déjeuner, a mezzogiorno, mezzogiorno, all'ora di pranzo, ao meio-dia, meio-dia, na hora do almoço, 中午, w południe`,
      [afternoon]: `in the afternoon, this afternoon, afternoon, nachmittag, am nachmittag, nachmittags, por la tarde, de la tarde,
      de l'après-midi, après-midi, l'après-midi, del pomeriggio, nel pomeriggio, pomeriggio, da tarde, à tarde, de tarde, 下午, 's middags, po południu`,
      [evening]: `in the evening, this evening, evening, eve, abend, am abend, abends, du soir, soir, soirs, le soir, di sera, della sera, stasera, sera, sere, 傍晚, 's avonds, wieczorem`,
      [night]:
        'tonight, tonite, 2nite, heute nacht, esta noche, noche, noches, ce soir, stanotte, di notte, hoje à noite, esta noite, da noite, à noite, noites, 今晚, 半夜, 深夜, 夜里, at night, night, nacht, in der nacht, nachts, por la noche, de la noche, 晚上, 夜里',
      [midnight]:
        'at midnight, midnight, um mitternacht, mitternacht, a medianoche, medianoche, à minuit, minuit, a mezzanotte, mezzanotte, à meia-noite, meia-noite, 午夜',
    },
  ],
  [
    'day',
    {
      0: "today, 2day, heute, heut, hoy, aujourd'hui, oggi, hoje, vandaag, dziś, dzisiaj, 今天",
      1: 'tomorrow, tmrw, tmr, tmw, tomoz, 2moro, 2morrow, tomorow, tommorow, tommorrow, morgen, mañana, demain, domani, amanhã, jutro, 明天',
      2: 'the day after tomorrow, day after tomorrow, übermorgen, pasado mañana, après-demain, dopodomani, depois de amanhã, overmorgen, pojutrze, 后天, 後天',
      3: '大后天, 大後天',
      // "Hier" alone is "here" in German.
      [-1]: 'yesterday, last night, gestern, letzte nacht, ayer, anoche, hier à, hier vers, hier matin, hier soir, ieri, ontem, 昨天, 昨晚',
      [-2]: 'the day before yesterday, day before yesterday, vorgestern, anteayer, antier, avant-hier, avantieri, anteontem, 前天',
    },
  ],
  [
    'weekday',
    {
      1: 'monday, mon, montag, lunes, lundi, lunedì, segunda-feira, na segunda, na segunda-feira, a de segunda, o de segunda, 周一, 星期一, 礼拜一, maandag, poniedziałek, poniedziałku',
      2: 'tuesday, tue, tues, dienstag, martes, mardi, martedì, terça-feira, terça, 周二, 星期二, 礼拜二, dinsdag, wtorek, wtorku',
      3: 'wednesday, wed, weds, mittwoch, miércoles, mercredi, mercoledì, quarta-feira, na quarta, na quarta-feira, a de quarta, o de quarta, 周三, 星期三, 礼拜三, woensdag, środa, środę, środy',
      4: 'thursday, thu, thur, thurs, donnerstag, jueves, jeudi, giovedì, quinta-feira, na quinta, na quinta-feira, a de quinta, o de quinta, 周四, 星期四, 礼拜四, donderdag, czwartek, czwartku',
      5: 'friday, fri, freitag, viernes, vendredi, venerdì, sexta-feira, na sexta, na sexta-feira, a de sexta, o de sexta, 周五, 星期五, 礼拜五, vrijdag, piątek, piątku',
      6: 'saturday, sat, samstag, sonnabend, sábado, samedi, sabato, 周六, 星期六, 礼拜六, zaterdag, sobota, sobotę, soboty',
      7: 'sunday, sun, sonntag, domingo, dimanche, domenica, 周日, 星期日, 星期天, 周天, 礼拜天, 礼拜日, zondag, niedziela, niedzielę, niedzieli',
    },
  ],
  [
    'eachWeekday',
    {
      1: 'mondays, montags, los lunes, lundis, toda segunda, todas as segundas, segundas, às segundas, toda segunda-feira, todas as segundas-feiras, segundas-feiras, às segundas-feiras',
      2: 'tuesdays, dienstags, los martes, mardis, toda terça, todas as terças, terças, às terças, toda terça-feira, todas as terças-feiras, terças-feiras, às terças-feiras',
      3: 'wednesdays, mittwochs, los miércoles, mercredis, toda quarta, todas as quartas, quartas, às quartas, toda quarta-feira, todas as quartas-feiras, quartas-feiras, às quartas-feiras',
      4: 'thursdays, donnerstags, los jueves, jeudis, toda quinta, todas as quintas, quintas, às quintas, toda quinta-feira, todas as quintas-feiras, quintas-feiras, às quintas-feiras',
      5: 'fridays, freitags, los viernes, vendredis, toda sexta, todas as sextas, sextas, às sextas, toda sexta-feira, todas as sextas-feiras, sextas-feiras, às sextas-feiras',
      6: 'saturdays, samstags, sonnabends, los sábados, sábados, samedis, todo sábado',
      7: 'sundays, sonntags, los domingos, domingos, dimanches, todo domingo',
    },
  ],
  [
    'month',
    {
      1: 'january, jan, januar, jänner, enero, ene, janvier, janv, gennaio, janeiro, januari, stycznia',
      2: 'february, feb, februar, feber, febrero, février, févr, febbraio, fevereiro, februari, lutego',
      3: 'march, mar, märz, marzo, mars, março, maart, marca',
      4: 'april, apr, abril, abr, avril, avr, aprile, kwietnia',
      5: 'may, mai, mayo, maggio, maio, mei, maja',
      6: 'june, jun, juni, junio, juin, giugno, junho, czerwca',
      7: 'july, jul, juli, julio, juillet, juil, luglio, julho, lipca',
      8: 'august, aug, agosto, août, augustus, sierpnia',
      9: 'september, sep, sept, septiembre, septembre, settembre, setembro, września',
      10: 'october, oct, oktober, okt, octubre, octobre, ottobre, outubro, października',
      11: 'november, nov, noviembre, novembre, novembro, listopada',
      12: 'december, dec, dezember, dez, diciembre, dic, décembre, déc, dicembre, dezembro, grudnia',
    },
  ],
  [
    'feast',
    {
      101: "new year's day, new years day, new year, new years, neujahr, neujahrstag, año nuevo, jour de l'an, 元旦",
      214: "valentine's day, valentines day, valentinstag, san valentín, saint-valentin, 情人节",
      1031: 'halloween',
      1206: 'nikolaus, nikolaustag',
      1224: 'christmas eve, heiligabend, heiliger abend, heiligen abend, nochebuena, 平安夜',
      1225: 'christmas day, christmas, weihnachten, navidad, noël, 圣诞节',
      1226: 'boxing day',
      // With the word that leads them.
      [-1231]: 'an silvester, zu silvester, en nochevieja, en fin de año',
      [-1225]: 'an weihnachten, zu weihnachten, en navidad, à noël',
      [-1224]: 'an heiligabend, zu heiligabend, en nochebuena',
      [-101]: 'an neujahr, zu neujahr, en año nuevo',
      1231: "new year's eve, new years eve, silvester, nochevieja, fin de año, saint-sylvestre",
    },
  ],
  [
    'ordinal',
    {
      1: 'first, ersten, primero, premier, primo, primeiro',
      [-1]: `last day, very last day, at the end, letzten tag, letzter tag, monatsende, am ende, último día, a fin, a final, al final, a finales, dernier jour, à la fin, ultimo giorno,
      l'ultimo giorno, alla fine, último dia, no fim, no final, 最后一天, 月底, 月末`,
    },
  ],
  [
    'nth',
    {
      1: 'first, ersten, erste, erster, primer, primero, primera, premier, première, primo, prima, primeiro, primeira, 第一个',
      2: 'second, zweiten, zweite, zweiter, segundo, segunda, deuxième, secondo, seconda, 第二个',
      3: 'third, dritten, dritte, dritter, tercer, tercero, tercera, troisième, terzo, terza, terceiro, terceira, 第三个',
      4: 'fourth, vierten, vierte, vierter, cuarto, cuarta, quatrième, quarto, quarta, 第四个',
      [-1]: "last, letzten, letzte, letzter, último, última, dernier, dernière, ultimo, l'ultimo, ultima, l'ultima, 最后一个",
    },
  ],
  ['oneOf', { 2: 'sur deux, su due, sí y otro no, sim e outra não, sim outra não', 3: 'sur trois, su tre' }],
  // "Every day 9" may as well be at nine.
  ['eachDate', { 0: 'todo dia, cada día' }],
  ['ofMonth', { 0: 'of the month, im monat, des monats, del mes, du mois, del mese, do mês' }],
  ...perSpan(),
  [
    'every',
    {
      0: 'every, each, jeden, jede, jedes, an jedem, alle, cada, a cada, todos los, todas las, chaque, tous les, toutes les, ogni, tutti i, tutte le, todos os, todas as, 每, 每个',
      43200: `every month, each month, monthly, jeden monat, jedes monats, jeden monats, eines jeden monats, monatlich, cada mes, todos los meses, tous les mois,
      chaque mois, ogni mese, di ogni mese, tutti i mesi, cada mês, todo mês, todo mes, todos os meses, 每月, 每个月`,
      2: 'every weekend, on weekends, at weekends, weekends, jedes wochenende, an wochenenden, cada fin de semana, los fines de semana, chaque week-end, ogni fine settimana, todo fim de semana, 每个周末, 每周末',
      5: `every weekday, each weekday, on weekdays, weekdays, every workday, every working day, each working day, on workdays, on work days, every business day, every school day, on school days, werktags,
      an schultagen, jeden schultag, los días de cole, los días de colegio, los días de clase, nei giorni di scuola, nos dias de aula, nos dias de escola,
      every day during the week, unter der woche jeden tag, jeden tag unter der woche, unter der woche, durante la semana cada día, tous les jours de semaine,
      an werktagen, jeden werktag, an jedem werktag, jeden arbeitstag, wochentags, jeden wochentag, entre semana, cada día laborable,
      todos los días laborables, en semaine, chaque jour ouvrable, tous les jours ouvrables, ogni giorno feriale, nei giorni feriali, todo dia útil,
      todos os dias úteis, mo-fr, mo - fr, mo–fr, mo bis fr, von mo bis fr, lun-ven, lun-vie, seg-sex, seg a sex, 工作日, 每个工作日`,
      60: 'hourly, every hour, stündlich, jede stunde, cada hora, toutes les heures, ogni ora, 每小时',
      1440: `daily, every day, each day, täglich, jeden tag, a diario, diariamente, todos los días, cada día, quotidiennement,
      tous les jours, chaque jour, ogni giorno, tutti i giorni, todo dia, todos os dias, 每天, 每日`,
    },
  ],
  [
    'step',
    {
      2: `every other, each other, every second, jeden zweiten, jede zweite, jedes zweite, jeden 2., jede 2., cada segundo, cada segunda, chaque deuxième,
      ogni secondo, ogni due, a cada segunda, 每隔一个`,
      3: 'every third, jeden dritten, jede dritte, jeden 3., jede 3., cada tercer, cada tercera, chaque troisième, ogni terzo, ogni terza',
      4: 'every fourth, jeden vierten, jede vierte, jeden 4., jede 4., cada cuarto, cada cuarta, chaque quatrième, ogni quarto, ogni quarta',
    },
  ],
  [
    'place',
    {
      1: `every first, each first, jeden ersten, jeder erste, jede erste, cada primer, cada primero, cada primera, chaque premier, chaque première, ogni primo,
      ogni prima, toda primeira, todo primeiro, cada primeira, 每月第一个, 每个月第一个, 每个月的第一个`,
      [-1]: `every last, each last, jeden letzten, jede letzte, cada último, cada última, chaque dernier, tous les derniers, chaque dernière, ogni ultimo, ogni ultima, toda última,
      todo último, 每月最后一个, 每个月最后一个, 每个月的最后一个`,
    },
  ],
  [
    'weekends',
    {
      2: `every other weekend, every second weekend, jedes zweite wochenende, jedes 2. wochenende, cada dos fines de semana, un fin de semana sí y otro no,
      un week-end sur deux, un weekend sur deux, ogni due fine settimana, un fine settimana su due, a cada dois fins de semana, 每隔一个周末, 隔周周末`,
    },
  ],
  [
    'stepped',
    {
      2880: `on alternate days, alternate days, un día sí y otro no, un día sí un día no, un día sí y uno no, día por medio, un jour sur deux, a giorni alterni,
      un giorno sì e uno no, dia sim dia não, dia sim e dia não, em dias alternados, 隔天, 每隔一天, 隔日`,
      10080: `every week, each week, once a week, wöchentlich, jede woche, einmal pro woche, einmal die woche, cada semana, todas las semanas, semanalmente,
      chaque semaine, toutes les semaines, ogni settimana, tutte le settimane, toda semana, todas as semanas`,
      129600: `every quarter, each quarter, vierteljährlich, jedes quartal, cada trimestre, trimestralmente, chaque trimestre, tous les trimestres, ogni trimestre,
      todo trimestre, 每季度`,
      259200: `every half year, halbjährlich, jedes halbe jahr, alle halbe jahre, cada semestre, chaque semestre, ogni semestre, todo semestre, 每半年`,
      518400: `once a year, jährlich, einmal im jahr, anualmente, una vez al año, tous les ans, une fois par an, tutti gli anni, una volta all'anno, annualmente,
      todos os anos, uma vez por ano, 每年`,
      20160:
        'fortnightly, vierzehntäglich, 14-tägig, zweiwöchentlich, une semaine sur deux, a settimane alterne, 隔周, 每隔一周',
    },
  ],
  [
    'next',
    {
      2: 'übernächsten, übernächste, übernächster, übernächstes, 下下, 下下个, 下下個',
      1: 'next, coming, nächsten, nächste, nächster, kommenden, próximo, próxima, la próxima, que viene, que vem, prochain, prochaine, prossimo, prossima, 下, 下个',
      0: 'this, diesen, diese, este, esta, ce, cette, questo, questa, 这, 这个, 本',
    },
  ],
  [
    'on',
    {
      0: 'on, on the, the, am, den, dem, der, de, del, el, el día, le, la, of, des, il, dia, no dia, na, no, los días, les, i giorni, nos dias, 的',
    },
  ],
  ['and', { 0: 'and, und, un, y, et, e, 和' }],
  [
    'greeting',
    {
      0: `good morning, good afternoon, good evening, good night, good day, guten morgen, guten tag, guten abend, gute nacht, buenos días, buen día,
      buenas tardes, buenas noches, bonne journée, bonne soirée, bonne nuit, buon giorno, buona giornata, buona sera, buona notte, bom dia, boa tarde,
      boa noite`,
    },
  ],
]

/** Without their accents, these are names and other words. */
const onlyWithAccent = /^(?:.{1,3}|marco|noel|hier a)$/

/** Accents and hyphens, which few words have. */
const typedOtherwise = /[\u00c0-\u024f-]/

/** "Manana", "apres demain" and "uebermorgen", as people write on a phone. */
function typed(form: string): string[] {
  // "Thursday" and "明天" end here, as they have nothing to leave out. An "ß" does pass, but has no
  // accent to lose, so "dreißig" comes out unchanged and is dropped by the filter at the end.
  if (!typedOtherwise.test(form)) return []
  // Taking a letter apart leaves its accent as a mark of its own, which can then be removed:
  // "mañana" becomes "manana". The last step puts together again whatever else was taken apart. A
  // letter such as "ł" is not made of two parts and stays.
  const bare = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').normalize('NFC')
  // The German way to write an umlaut: "übermorgen" becomes "uebermorgen". Other accents are still
  // there afterwards, which is why this text goes through `bare` once more below.
  const spelt = form.replace(/[äöü]/g, (letter) => `${bare(letter)}e`)
  // "après-demain" gives "apres-demain" twice and then "apres demain"; the repeated one does no
  // harm, as the caller skips what it already has. Only the first hyphen turns into a blank. The
  // filter judges the outcome, not the form it came from: "à" would become "a" and "março" would
  // become "marco", so neither is added, while "août" gives "aout".
  return [bare(form), bare(spelt), bare(form).replace('-', ' ')].filter(
    (other) => other !== form && !onlyWithAccent.test(other),
  )
}

/** In lower case. One text may say several things: "am" in "at 5 am" and in "am Freitag". */
export const timeWords: ReadonlyMap<string, readonly Word[]> = (() => {
  // Can be changed only in here. Outside, its type is read-only, and `piecesOf` hands the lists in
  // it on to its pieces without copying them.
  const words = new Map<string, Word[]>()
  // First pass: all forms as they are written in the table. It has to be finished before other
  // spellings are added, so that a listed form is known by then and can't be taken by one that was
  // only derived.
  for (const [sense, values] of rows) {
    // Keys of an object come back as text, "1.5" or "-30", and are made numbers again in the next
    // line.
    for (const [value, forms] of Object.entries(values)) {
      // Adds to what earlier rows have said instead of replacing it: "morgen" ends up with the
      // part of the day that begins at 9 and with the day 1. Rows higher up come first in the
      // list, which matters only where one sense is there twice, since the first is the one that
      // is found.
      for (const form of listed(forms)) words.set(form, [...(words.get(form) ?? []), { sense, value: Number(value) }])
    }
  }
  // Goes through a copy, because a map that grows during a loop also visits its new entries, and
  // derived spellings would be derived from again. "manana" gets the same list as "mañana", with
  // both of its senses. A form that is there already keeps its own: "três" leads to "tres", which
  // the table lists itself.
  for (const [form, senses] of [...words])
    for (const other of typed(form)) if (!words.has(other)) words.set(other, senses)
  return words
})()

/**
 * Measured on the finished map and not on the table, since a derived spelling can be longer than
 * its source: "uebermorgen" has one letter more than "übermorgen". `formAt` tries no length above
 * this one, so a figure that was too low would make the longest forms impossible to find.
 */
export const longestTimeWord: number = Math.max(...[...timeWords.keys()].map((form) => form.length))
