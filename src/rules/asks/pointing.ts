const pointing =
  /^(?:(?:all|both) of )?(?:it|that|this|these|those|them|both|das|es|dies|sie|beides|daran|davon|eso|esto|lo|ça|cela|它|这个?|那个?|它们|这些)(?: too| auch)?[\s.!。]*$/i

/** "Remind me of that tomorrow": only who knows what was said before can tell what. */
export function pointsBack(thing: string): boolean {
  return pointing.test(thing.trim())
}
