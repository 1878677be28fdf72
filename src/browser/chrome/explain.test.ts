/*
 * Checks the sentence that `mcExplain19` makes of a failure: some codes or details have their own,
 * and the rest get a general one with the detail in brackets.
 */
import { expect, test } from 'vitest'
import { ChromeError } from '#browser/chrome/actions'
import { mcExplain19 } from '#browser/chrome/explain'

// “ALREADY ATTACHED” is recognised by the detail in any case, as the same code with “It moved”
// gets the general sentence. Plain objects inherit `toString`, so a bare lookup by code would find
// a function there.
test.each<[unknown, string | RegExp]>([
  [new ChromeError('paused'), /tap Resume/],
  [new ChromeError('navigation_incomplete'), mcExplain19(new ChromeError('navigation_timeout'))],
  [new ChromeError('click_failed', 'Another debugger is ALREADY ATTACHED'), /close DevTools/],
  [new ChromeError('error', 'My Chrome is error.'), 'My Chrome had a problem — try again.'],
  [new ChromeError('click_failed', 'It moved'), "My Chrome didn't answer that step (It moved)."],
  [new Error('Odd'), "My Chrome didn't answer that step (Odd)."],
  [new ChromeError('toString', 'x'), "My Chrome didn't answer that step (x)."],
  [undefined, "My Chrome didn't answer that step (no answer)."],
])('%s', (error, sentence) => {
  const said = mcExplain19(error)
  if (typeof sentence === 'string') expect(said).toBe(sentence)
  else expect(said).toMatch(sentence)
})
