/*
 * Checks how bearingOf sorts messages that follow a page about a strike: going on from it,
 * speaking of something else, or better looked up on the web. Each phrase, in whichever language,
 * becomes a test of its own. The first table leaves open whether a word of the page was found.
 */
import { expect, test } from 'vitest'
import { bearingOf } from '#tools/page-talk'

/**
 * Its words decide what counts as named, so a change here can move phrases between the tables.
 */
const page =
  'The pilots of Grey Air go on strike from Monday to Wednesday. They ask for 8 per cent more pay. 400 flights are off. Passengers may claim a refund.'

/**
 * A bar at the end of a line would add an empty phrase as a case.
 */
const listed = (lines: string) => lines.split(/[|\n]/).map((text) => text.trim())

test.each(
  listed(`how long does it last | what do they want | can i get my money back | is there a phone number | opening hours | why
  who is on strike | which airports | and the trains | do i have to pay for the hotel | shorter please | in german | any advice
  wie lange dauert das | was wollen die | krieg ich mein geld zurück | gibts eine telefonnummer | wie viele flüge fallen aus
  cuánto dura | cuánto tiempo dura | me devuelven el dinero | qué piden | combien de temps ça dure | quanto tempo dura
  posso avere un rimborso | 持续多久 | anything for kids | wheelchair access | more details please | is that far | lohnt sich das | summarise it in three points | fass es kurz zusammen | resúmelo`),
)('“%s” goes on from the page', (text) => {
  expect(bearingOf(text, page)).toMatchObject({ isNews: false })
})

test.each(
  listed(`who invented the umbrella | what's the capital of peru | summarise the plot of dune | how do i roast a chicken
  tell me a joke | write a poem about autumn | translate good morning into spanish | text anna i'm late | book a table for two
  my name is ann | i'm hungry | who won the election | who is the president of france | let's talk about something else
  erzähl mir einen witz | schreib mir eine mail an meine chefin | cuéntame un chiste | raconte-moi une blague
  raccontami una barzelletta | 给我讲个笑话`),
)('“%s” speaks of something else', (text) => {
  expect(bearingOf(text, page)).toBeNull()
})

test('what the web may know better is looked up there', () => {
  expect(bearingOf('when is the next train', page)).toEqual({ isNamed: false, isNews: true })
  // "Strike" is shortened to "stri", which the page contains, and that settles it before news is
  // considered. "Train" gives "trai", which it lacks.
  expect(bearingOf('when is the next strike', page)).toEqual({ isNamed: true, isNews: false })
})
