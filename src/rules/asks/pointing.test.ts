import { expect, test } from 'vitest'
import { pointsBack } from '#rules/asks/pointing'

test.each([
  ['that', true],
  ['It.', true],
  ['all of them', true],
  ['das', true],
  ['这个', true],
  ['that film', false],
  ['Italy', false],
  ['Das Boot', false],
  ['', false],
])('"%s" stands for what was said before: %s', (thing, points) => expect(pointsBack(thing)).toBe(points))
