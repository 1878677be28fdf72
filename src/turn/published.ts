/** For checks from outside: what models are sent, and what becomes of their proposals. */
export { serializeFor72 as __serializeFor72 } from '#models/cut-to-fit'
export {
  findPriorImage20 as __findPriorImage20,
  priorImageLine20 as __priorImageLine20,
} from '#talk/attachments'
export { validateUnderstanding20 as __validateUnderstanding20 } from '#understand/check-understanding'
export { parseDocAction100 } from '#understand/document-in-message'
export { detectIntent } from '#understand/media-intent'
