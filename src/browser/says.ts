import { catalogue } from '#core/says'
import english from './says/en.json'

export const browserSays = catalogue('browser', english)
export type BrowserSays = ReturnType<typeof browserSays>
