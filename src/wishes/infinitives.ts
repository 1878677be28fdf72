import { infinitiveIn } from '#rules/language/object-endings'

/**
 * "Puedes abrir", "tu peux ajouter", "puoi aprirmi": behind "can you" a verb stands in another form than the one in which it orders something
 * alone, and only that stands in the lists.
 */
const irregular: Readonly<Record<string, string>> = {
  ...{ poner: 'pon', hacer: 'haz', decir: 'di', mostrar: 'muestra', encender: 'enciende', recordar: 'recuerda' },
  ...{ faire: 'fais', dire: 'dis', envoyer: 'envoie', fazer: 'faz', por: 'poe', fare: 'fai' },
}

/** How the verb that begins a text would order something, in small letters without accents. What is no such form gives nothing. */
export function commandsFor(word: string): string[] {
  const { verb, object } = infinitiveIn(word)
  const known = irregular[verb]
  return [...(known ? [known] : []), ...regular(verb)].map((command) => command + object)
}

function regular(verb: string): string[] {
  const [, stem = '', vowel] = /^(\p{L}{2,})([aei])re?$/u.exec(verb) ?? []
  if (vowel === 'a') return [`${stem}a`]
  if (vowel) return [`${stem}e`, `${stem}i`, `${stem}is`]
  // "Prendre", "mettre"
  return /^\p{L}{2,}[^aeiou]re$/u.test(verb) ? [`${verb.slice(0, -2)}s`, `${verb.slice(0, -3)}s`] : []
}
