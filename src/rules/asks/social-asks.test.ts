/*
 * Checks that a question about what people say becomes a query limited to social sites, and that a
 * network's name alone does not suffice.
 */
import { expect, test } from 'vitest'
import { isSocialQuery, socialQuery } from '#rules/asks/social-asks'

test.each([
  ['What are people saying about the Pixel 10 on Reddit?', 'Pixel 10'],
  ['Was sagen die Leute auf Reddit über Wärmepumpen?', 'Wärmepumpen'],
  ['¿Qué dice la gente de la Vuelta en redes sociales?', 'la Vuelta'],
  ['Search TikTok for sourdough', 'sourdough'],
])('"%s" is looked for where people talk', (text, topic) => {
  const query = socialQuery(text)!
  // The first closing bracket ends the list of sites; skipping it and the space leaves the topic.
  expect([isSocialQuery(query), query.slice(query.indexOf(')') + 2)]).toEqual([true, topic])
})

test.each(['How many threads does a screw have?', 'Is TikTok down?', 'Explain threads in Java'])(
  '"%s" is not',
  (text) => {
    expect(isSocialQuery(socialQuery(text) ?? '')).toBe(false)
  },
)
