/** What the server tells of something that is watched. Its own words for how a thing stands are translated here alone. */
const english = {
  news: (label: string) => `News from ${label}`,
  // These are functions so that each tongue can put the value where its grammar wants it: Italian
  // and Portuguese end with the count.
  more: (count: number) => `… and ${count} more`,
  unreadable: (service: string) => `${service} can’t be read just now`,
  // The second value follows a full stop and gets none after it, so it has to come as a sentence
  // with its own ending.
  waits: (label: string, why: string) => `What waits for it: ${label}. ${why}`,
  // "Settings" and the arrow stay the same in all tongues here; only the words around them are
  // translated.
  connectAgain: (place: string) => `Connect it again in Settings → ${place}.`,
  goesOn: 'I go on trying by myself.',
  // The count is text because standWord hands on the digits just as it matched them.
  minutes: (count: string) => `${count} minutes`,
  // The time can hold more than a clock time, since standWord passes on everything from its first
  // digit to the end.
  leaves: (time: string) => `leaves at ${time}`,
  words: {} as Readonly<Record<string, string>>,
}

/**
 * Taken from the English object, so a key added there must be filled in for each tongue before the
 * code compiles. The entries inside "words" are typed as a plain string record, so a missing one
 * is not reported; it shows up as the English word.
 */
export type NewsWords = typeof english

/**
 * Keys are matched exactly: "de" is found, while "de-AT" has no entry and gets English.
 */
const others: Readonly<Record<string, NewsWords>> = {
  de: {
    // "Status" has no entry under the German words because the lookup returns an unknown word
    // unchanged, and the German word is the same.
    news: (label) => `Neues: ${label}`,
    more: (count) => `… und ${count} weitere`,
    unreadable: (service) => `${service} ist gerade nicht lesbar`,
    waits: (label, why) => `Darauf wartet: ${label}. ${why}`,
    connectAgain: (place) => `Verbinde es neu unter Settings → ${place}.`,
    goesOn: 'Ich versuche es von selbst weiter.',
    minutes: (count) => `${count} Minuten`,
    leaves: (time) => `Abflug um ${time}`,
    words: {
      ...{ Gate: 'Gate', 'Arrival gate': 'Ankunfts-Gate', Cancelled: 'Gestrichen', Diverted: 'Umgeleitet' },
      ...{ Delay: 'Verspätung', Connection: 'Anschluss', none: 'keine', yes: 'ja' },
      ...{ 'in time': 'erreichbar', 'looks missed': 'wohl verpasst' },
    },
  },
  es: {
    news: (label) => `Novedades: ${label}`,
    more: (count) => `… y ${count} más`,
    unreadable: (service) => `${service} no se puede leer ahora`,
    waits: (label, why) => `Lo espera: ${label}. ${why}`,
    // The reader is addressed informally here, as in the German, French and Italian lines.
    connectAgain: (place) => `Conéctalo otra vez en Settings → ${place}.`,
    goesOn: 'Sigo intentándolo por mi cuenta.',
    minutes: (count) => `${count} minutos`,
    leaves: (time) => `sale a las ${time}`,
    words: {
      ...{ Status: 'Estado', Gate: 'Puerta', 'Arrival gate': 'Puerta de llegada', Cancelled: 'Cancelado' },
      ...{ Diverted: 'Desviado', Delay: 'Retraso', Connection: 'Conexión', none: 'ninguno', yes: 'sí' },
      ...{ 'in time': 'a tiempo', 'looks missed': 'parece perdida' },
    },
  },
  fr: {
    news: (label) => `Du nouveau : ${label}`,
    more: (count) => `… et ${count} de plus`,
    unreadable: (service) => `${service} n'est pas lisible pour le moment`,
    waits: (label, why) => `En attente : ${label}. ${why}`,
    connectAgain: (place) => `Reconnecte-le dans Settings → ${place}.`,
    goesOn: 'Je continue d’essayer.',
    minutes: (count) => `${count} minutes`,
    leaves: (time) => `départ à ${time}`,
    words: {
      ...{ Status: 'État', Gate: 'Porte', 'Arrival gate': "Porte d'arrivée", Cancelled: 'Annulé', Diverted: 'Dérouté' },
      ...{ Delay: 'Retard', Connection: 'Correspondance', none: 'aucun', yes: 'oui' },
      ...{ 'in time': 'à temps', 'looks missed': 'semble manquée' },
    },
  },
  it: {
    // "Gate" is left out of the Italian words and so comes through as it is, while "Arrival gate"
    // needs its own entry: whole texts are looked up, not their parts.
    news: (label) => `Novità: ${label}`,
    more: (count) => `… e altri ${count}`,
    unreadable: (service) => `${service} ora non si può leggere`,
    waits: (label, why) => `In attesa: ${label}. ${why}`,
    connectAgain: (place) => `Ricollegalo in Settings → ${place}.`,
    goesOn: 'Continuo a provare da solo.',
    minutes: (count) => `${count} minuti`,
    leaves: (time) => `parte alle ${time}`,
    words: {
      ...{ Status: 'Stato', 'Arrival gate': 'Gate di arrivo', Cancelled: 'Cancellato', Diverted: 'Dirottato' },
      ...{ Delay: 'Ritardo', Connection: 'Coincidenza', none: 'nessuno', yes: 'sì' },
      ...{ 'in time': 'in tempo', 'looks missed': 'sembra persa' },
    },
  },
  pt: {
    news: (label) => `Novidades: ${label}`,
    more: (count) => `… e mais ${count}`,
    unreadable: (service) => `${service} não pode ser lido agora`,
    waits: (label, why) => `À espera: ${label}. ${why}`,
    connectAgain: (place) => `Conecte de novo em Settings → ${place}.`,
    goesOn: 'Continuo tentando sozinho.',
    minutes: (count) => `${count} minutos`,
    leaves: (time) => `parte às ${time}`,
    words: {
      ...{ Status: 'Situação', Gate: 'Portão', 'Arrival gate': 'Portão de chegada', Cancelled: 'Cancelado' },
      ...{ Diverted: 'Desviado', Delay: 'Atraso', Connection: 'Conexão', none: 'nenhum', yes: 'sim' },
      ...{ 'in time': 'a tempo', 'looks missed': 'parece perdida' },
    },
  },
  zh: {
    news: (label) => `新消息：${label}`,
    more: (count) => `……还有 ${count} 项`,
    unreadable: (service) => `${service} 现在无法读取`,
    // The Chinese full stop parts the two sentences without a space, unlike in the other tongues.
    waits: (label, why) => `等待中：${label}。${why}`,
    connectAgain: (place) => `请在 Settings → ${place} 中重新连接。`,
    goesOn: '我会自动继续尝试。',
    minutes: (count) => `${count} 分钟`,
    leaves: (time) => `${time} 起飞`,
    words: {
      ...{ Status: '状态', Gate: '登机口', 'Arrival gate': '到达口', Cancelled: '取消', Diverted: '改降' },
      ...{ Delay: '延误', Connection: '转机', none: '无', yes: '是' },
      ...{ 'in time': '赶得上', 'looks missed': '可能赶不上' },
    },
  },
}

/** In the language in which the watch was ordered. */
export const newsWordsIn = (tongue = 'en'): NewsWords => others[tongue] ?? english

/** One of our own words for how something stands; what a service has said stays as it is. */
export function standWord(text: string, { words, minutes, leaves }: NewsWords): string {
  // The pattern must cover the whole text. "45 minutes, 10:20" gives "45" and "10:20", in German
  // "45 Minuten, Abflug um 10:20"; "45 minutes" leaves the time undefined, and "45 minutes late"
  // does not match, so both values are undefined and the text goes to the word lookup.
  const [, count, time] = /^(\d+) minutes(?:, (\d\d:\d\d.*))?$/.exec(text) ?? []
  // The count is a string, so "0" is truthy and "0 minutes" is still translated. The lookup minds
  // case and falls back to the text itself, which is how a gate such as "B12" passes through, and
  // why English can do with an empty word list.
  return count ? `${minutes(count)}${time ? `, ${leaves(time)}` : ''}` : (words[text] ?? text)
}
