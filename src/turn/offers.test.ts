/*
 * Every button label that a wish in the table can offer must have a translation into each of the
 * six other languages, or its button would show the bare label.
 */
import { expect, test } from 'vitest'
import { turnSays } from '#turn/says'
import { wishes } from '#wishes/table'

const ways =
  `add begin delete done make move pause pin plan publish remove rename show start stop unpin unpublish`.split(' ')

test('each offer stands on its button in every language', () => {
  // A function offer picks its label by way, so it is tried with each.
  const offers = wishes.flatMap(({ offer = [] }) =>
    typeof offer === 'function' ? ways.map((way) => offer({ way })) : offer,
  )
  const tongues = ['de', 'es', 'fr', 'it', 'pt', 'zh']
  const isTold = (label: string) => tongues.every((tongue) => turnSays({ tongue }).retell('offer', label) !== label)
  expect(offers.length).toBeGreaterThan(50)
  expect(offers.filter((label) => label && !isTold(label))).toEqual([])
})
