import type { Patterns } from '#wishes/patterns'

/** A few words of languages of which nothing else is known here. */
export const others: Patterns = {
  logIt: /запиши/u,
  spentOn: /aan|voor/u,
  besideCount: /я/u,
  asksOfLog: /сколько/u,
  ofMe: /я/u,
}
