import { routeCalls } from '#models/routes/calls'
import { pageServices } from '#models/routes/services'

/** The page's own calls to the providers that the relay holds keys for. */
export const { deepseekSearch, deepseekFetch, listModels } = routeCalls(pageServices())
