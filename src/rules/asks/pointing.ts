const pointing =
  /^(?:(?:all|both) of )?(?:it|that|this|these|those|them|both|das|es|dies|sie|beides|daran|davon|eso|esto|lo|ça|cela|它|这个?|那个?|它们|这些)(?: too| auch)?[\s.!。]*$/i

/** "Remind me of that tomorrow": only who knows what was said before can tell what. */
export function pointsBack(thing: string): boolean {
  return pointing.test(thing.trim())
}

/** "Buy them", "sie zu kaufen", "comprarlas": in each language, how a thing that was just named is said behind or before a verb. */
const asObject: readonly [RegExp, (thing: string, ...parts: string[]) => string][] = [
  [
    /((?:^|to )(?!that |if |how |what )\p{L}+(?: up| out| off| in)?) (?:it|them|these|those)(?![\p{L}'’])/iu,
    (thing, verb) => `${verb} ${thing}`,
  ],
  [/(?<!\p{L})(?:sie|ihn|es)(?= (?:zu )?\p{Ll}+e[lr]?n(?!\p{L}))/u, (thing) => thing],
  [
    // Behind "de la" stands a thing as well: "de la facture".
    /(?<!\p{L})de (?:les? |(?:la |l['’])(?=faire|\p{L}*(?:[^i]er|ir|ndre|mettre)(?!\p{L})))(\p{L}{3,}(?:er|ir|re))(?!\p{L})/iu,
    (thing, verb) => `${/^[aeiouéèêh]/i.test(verb) ? "d'" : 'de '}${verb} ${thing}`,
  ],
  [/(?<!\p{L})di (\p{L}{2,}[aei]r)l[aeio](?!\p{L})/iu, (thing, verb) => `di ${verb}e ${thing}`],
  [/(?<!\p{L})(?!charla)(\p{L}{2,}[aei]r)l[ao]s?(?!\p{L})/iu, (thing, verb) => `${verb} ${thing}`],
  [/(?<!\p{L})(\p{L}{2,}[aei]r) el[ae]s?(?!\p{L})/iu, (thing, verb) => `${verb} ${thing}`],
  [/([áêí])-l[ao]s?(?!\p{L})/iu, (thing, end) => `${{ á: 'ar', ê: 'er', í: 'ir' }[end.toLowerCase()]} ${thing}`],
  [/它们?/, (thing) => thing],
  // "明天提醒我买"
  [/(?<=(?:^|\s)\p{Script=Han})$/u, (thing) => thing],
]

/** "To buy them tomorrow" with the name of what was said right before it: "to buy candles tomorrow". */
export function withThing(text: string, thing: string): string {
  const [form, say] = asObject.find(([form]) => form.test(text)) ?? []
  return form ? text.replace(form, (_, ...parts: string[]) => say!(thing, ...parts)) : text
}
