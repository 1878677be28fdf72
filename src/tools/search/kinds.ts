/*
 * Describes the tools for searching and reading as a table: what is shown while one runs, which
 * inputs it takes, how it is run and which texts mean that it brought nothing. Each `run` loads
 * its module on demand, so importing this table does not load the tools themselves. The `says`
 * entries repeat the openings of texts that the tools write, so the wording must be changed in
 * both places.
 */
import type { ToolKind } from '#tools/look-ups'

/**
 * A repeated `import()` of the same module gives the one already loaded, so calling this for each
 * run is cheap.
 */
const searching = () => import('#tools/search/web-tool')
const images = () => import('#tools/search/images')
const fetching = () => import('#tools/search/fetch-tools')

/** Searching the web and reading from it. */
export const searchKinds: Readonly<Record<string, ToolKind>> = {
  web_search: {
    label: 'Searching the web…',
    header: '[TOOL RESULTS — WEB SEARCH — cite the URLs you use]',
    inputs: ['q', 'search'],
    // The web search gets the whole `run`, while the other tools here get its signal alone. A
    // missing `q` becomes an empty query.
    run: async ({ q = '', search }, run) => (await searching()).toolWebSearch(q, run, search),
    nothing: [
      { says: 'No web results found', goesOn: true, status: 'empty' },
      { says: 'It is not known where the user is.', goesOn: true, status: 'empty' },
      { says: 'Web search was not shared for this question.', status: 'empty' },
      { says: 'The web search has used up its free allowance for now.', status: 'unavailable' },
      { says: 'No search service could be reached.', status: 'unavailable' },
    ],
  },
  image_search: {
    label: 'Preparing image search…',
    header: '[TOOL RESULTS — IMAGE SEARCH — cite the picture URLs you use]',
    inputs: ['q'],
    run: async ({ q = '' }, { signal }) => (await images()).toolImageSearch(q, signal),
    nothing: [{ says: 'No pictures found', goesOn: true, status: 'empty' }],
  },
  http_check: {
    label: ({ url = '' }) => `Checking ${URL.canParse(url) ? new URL(url).host : url}…`,
    header: '[TOOL RESULTS — HTTP CHECK — report the status code and latency plainly; never invent one]',
    inputs: ['url'],
    run: async ({ url = '' }, { signal }) => (await fetching()).toolHttpCheck(url, signal),
    nothing: [{ says: 'CHECK FAILED for ', goesOn: true, status: 'unavailable' }],
  },
  fetch_json: {
    label: 'Calling the API…',
    header: '[TOOL RESULTS — API RESPONSE]',
    inputs: ['url'],
    run: async ({ url = '' }, { signal }) => (await fetching()).toolFetchJson(url, signal),
    nothing: [{ says: 'Could not fetch ', goesOn: true, status: 'unavailable' }],
  },
  fetch_text: {
    label: 'Reading page…',
    header: '[TOOL RESULTS — PAGE TEXT]',
    inputs: ['url'],
    run: async ({ url = '' }, { signal }) => (await fetching()).toolFetchText(url, signal),
    nothing: [{ says: 'Could not read ', goesOn: true, status: 'unavailable' }],
    footer:
      '[Grounding: summarise ONLY what the page text above actually says. Do not add facts, dates, or claims the page does not make; if the page does not cover something, say so.]',
  },
}
