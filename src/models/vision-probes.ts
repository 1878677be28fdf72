import { visionCap } from '#rules/media/model-sees'

/** A way to a model that looks at pictures: its id, its leg and the model. */
export type VisionRoute = readonly [id: string, leg: string, model: string]

const fixedModels = new Map([
  ['gemini', 'gemini-2.5-flash'],
  ['workersai', '@cf/meta/llama-3.2-11b-vision-instruct'],
])

/** The name under which the device remembers whether the model of a route can see. */
export function visionModelId20([id, , model]: VisionRoute): string {
  return id === 'openrouter' ? model : (fixedModels.get(id) ?? 'openai')
}

/** A model that has refused pictures of late is not asked again. */
export function visionSkipped20(route: VisionRoute): boolean {
  return visionCap(localStorage, visionModelId20(route), Date.now()) === 'no'
}
