/** In Spanish, Italian, Portuguese and French, what an order is done to stands in one word with its verb. */

/** "Hazla" is "haz", and "cancellala" is "cancella". */
export const withoutObject = (word: string): string => word.replace(/(?<=\p{L}{3})l[oa]s?$/u, '')

/** "Vacíala", "svuotala" and "vide-la" are "vacía", "svuota" and "vide", said of what is there. "Cancelli" are gates. */
export const orderOfIt = (word: string): string => /^(\p{L}{3,}[aei])(?:-l(?:e|a|es)|l[aeio]s?)$/u.exec(word)?.[1] ?? ''

/** "Aprirlo" is written in one, as "aprilo" is. */
export function infinitiveIn(word: string): { verb: string; object: string } {
  const [, verb = word, object = ''] =
    /^(\p{L}+[aei]r)((?:me|te|se|nos)?l[oaei]s?|me|mi|te|ti|nos|ci)$/u.exec(word) ?? []
  return { verb, object }
}

/** "Cámbialo", "quítala", "apúntamelo": no other language writes them so. */
export const isSpanishOrder = (word: string): boolean =>
  /^\p{L}*[áéíóú]\p{L}*[ae](?:l[oa]s?|[mts]el[oa]s?)$/u.test(word)
