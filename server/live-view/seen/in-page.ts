import { uncover } from '../beside-question/lies-over'
import { findPartsToSet } from '../beside-question/parts-to-set'
import { noteStep, stepsOutOfSight } from '../beside-question/steps-out-of-sight'
import { settableParts } from '../beside-question/what-can-be-set'
import { around, aroundParts } from './around'
import { look, lookParts } from './read-page'

/**
 * What runs in a page knows nothing around it, and what lies in the page its scripts may have put there. So it brings along the parts that it uses, as its second
 * argument.
 */
function withParts<Given, Parts extends object, Result>(
  run: (given: Given, parts: Parts) => Result,
  parts: Parts,
): (given: Given) => Result {
  const written = Object.entries(parts).map(
    ([name, part]) => `${name}: ${typeof part === 'function' ? part : JSON.stringify(part)}`,
  )
  return new Function('given', `return (${run})(given, { ${written.join(', ')} })`) as (given: Given) => Result
}

// The user's own Chrome makes no function of a text, and needs none: whoever builds it leaves these out.
export const lookInPage = /* @__PURE__ */ withParts(look, lookParts)
export const aroundInPage = /* @__PURE__ */ withParts(around, aroundParts)
export const noteStepInPage = /* @__PURE__ */ withParts(noteStep, settableParts)
export const stepsOutOfSightInPage = /* @__PURE__ */ withParts(stepsOutOfSight, settableParts)
export const uncoverInPage = /* @__PURE__ */ withParts(uncover, settableParts)
export const findPartsToSetInPage = /* @__PURE__ */ withParts(findPartsToSet, settableParts)
