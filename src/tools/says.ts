import { catalogue } from '#core/says'
import english from './says/en.json'

export const toolsSays = catalogue('tools', english)
export type ToolsSays = ReturnType<typeof toolsSays>
