/*
 * Recognises short orders and questions that one service can answer, and returns them as a list of
 * asks, empty when none fits. serviceAsks is the wider entry: it prefers what liveAsks finds, then
 * a search for something nearby, and only then calls lookUpAsks. There a message with an address
 * goes to addressAsks and nowhere else, while the rest is tried against one group of patterns
 * after another until one matches. The patterns hold no state between calls, but the order in
 * which they are tried decides the result.
 */
import { type LiveAsk, liveAsks } from '#rules/asks/live-asks'
import { asksNearby } from '#rules/asks/nearby-asks'
import { siteNamed } from '#rules/asks/page-asks'
import { extractUrls } from '#rules/pages/urls'
import { anyOf } from '#rules/phrases'
import { oneLine, textOf } from '#rules/text'

/** What stands before the thing itself, in an order to show or find it. */
const please = String.raw`^(?:(?:please|bitte|por favor|s'il te plaît|can you|could you|kannst du|puedes)\s+)*`
/**
 * These pieces capture nothing, so in the patterns built from them group 1 is the thing asked for.
 */
const show = `(?:show|find|get|search for|look for|search|zeige?|suche?|finde?|muéstrame|enséñame|busca|encuentra|montre(?:-moi)?|trouve|mostrami|trova|mostre|procure)`
/**
 * Each word brings its own leading space, and there may be none at all. "Zeig mir bitte Bilder vom
 * Matterhorn" uses it for " mir bitte", "Find pictures of lakes" for nothing.
 */
const me = String.raw`(?:\s+(?:me|us|mir|uns|moi|mal|bitte|some|any|the|a few|ein paar|einige|unas|algunas|des|delle))*`
const pictures = `(?:pictures|photos|images|pics|bilder|fotos|imágenes|foto|immagini|imagens)`
const of = "(?:of|from|von|vom|de la|de|del|des|di|da|do|d')"

const pictureAsks = [
  new RegExp(`${please}${show}${me}\\s+${pictures}\\s+${of}\\s*(.{2,100})$`, 'i'),
  new RegExp(`^${pictures}\\s+${of}\\s*(.{2,80})$`, 'i'),
  /^(?:给我看|找|搜索|看看)(?:一下|一些|几张)?(.{1,30})的(?:图片|照片)$/,
]
/** Their own pictures are in no search, and nobody can find what is still to be made. */
const own = anyOf(
  'my, our, me, us, mine, mein, meine, meiner, meinem, meinen, unser, unsere, unserer, unserem, mi, mis, mon, ma, mes, mio, mia',
  'i',
)

/**
 * The site may be named at the start, "youtube: grey heron", or at the end, "Busca … en YouTube".
 * In the last form the group takes as little as it can, so the closing words stay out of the
 * search.
 */
const videoAsks = [
  new RegExp(
    `${please}${show}${me}(?:\\s+(?:an?|eine?|einen|un|una|une))?\\s+(?:youtube[ -]?)?(?:videos?|vídeos?|clips?)\\s+(?:about|on|of|über|zu|von|sobre|de|sur)\\s+(.{2,100})$`,
    'i',
  ),
  /^(?:youtube|yt)[\s:]+(.{2,100})$/i,
  new RegExp(`${please}${show}${me}\\s+(.{2,100}?)\\s+(?:on|auf|bei|en|sur|su)\\s+(?:youtube|yt)$`, 'i'),
]

/**
 * Must cover the whole message, because the ask carries no subject: "Tell me a joke about lakes in
 * German" would lose both its wishes.
 */
const jokeAsk = /^(?:please\s+)?(?:(?:tell|give)(?: me)?(?: a| another)? joke|make me laugh|joke)$/i
const factAsk = /^(?:please\s+)?(?:(?:tell|give)(?: me)? )?(?:an? )?(?:fun|random|interesting) fact$/i
const scoresAsk = /(?<!\w)live[ -]?(?:scores?|ticker|ergebnisse)(?!\w)/i
const downloads = /(?<!\w)(?:download|dl|mp3|mp4)(?!\w)/i
/**
 * Compared with the whole host name, so a name that merely ends in one of these does not count,
 * nor does a subdomain other than the three listed.
 */
const mediaSites =
  /^(?:www\.|m\.|vm\.)?(?:youtube\.com|youtu\.be|tiktok\.com|instagram\.com|facebook\.com|fb\.watch|twitter\.com|x\.com)$/i

const wikipediaAsks = [
  /^(?:wikipedia|wiki)[\s:]+(.{2,100})$/i,
  /^(?:please\s+|bitte\s+)?(?:look up|search for|search|find|schlag|such|suche|busca|cherche|cerca)\s+(.{2,100}?)\s+(?:on|in|auf|bei|en|sur|su)\s+(?:der\s+)?(?:wikipedia|wiki)(?:\s+nach)?$/i,
  /^(?:what does wikipedia say about|was steht (?:in der|bei|auf) wikipedia (?:über|zu)|qué dice (?:la )?wikipedia (?:de|sobre))\s+(.{2,100})$/i,
]

/**
 * The title is matched lazily so that the ending can be split off: "What is the film The Lake
 * about" gives "The Lake", where a greedy group would have kept "about".
 */
const filmAsks = [
  /^(?:worum geht es (?:in|im)(?: dem)?|de qué (?:va|trata) la|what happens in the|what is the) (?:film|movie|película)\s+(.{2,80}?)(?:\s+about)?$/i,
  /^(?:tell me (?:something )?about|info on|information about|what do you know about|was weißt du über|erzähl mir (?:etwas )?über|cuéntame (?:algo )?(?:de|sobre)) (?:the|den|la) (?:movie|film|tv show|série|serie|película)\s+(.{2,80})$/i,
  /^(?:when (?:did|was)|how long is|who (?:directed|made|stars in)|wann (?:kam|erschien|ist)|wer spielt in|quién dirigió) (?:the|der|dem|la) (?:movie|film|película)\s+(.{2,80}?)(?:\s+(?:come out|released|heraus|raus|erschienen|ins kino|mit))?$/i,
  /^(?:the )?imdb (?:rating|score) (?:of|for) (.{2,80})$/i,
]

/**
 * Group 1 is the title and group 2 the artist, which may be missing. "Lyrics of Yellow Submarine
 * by The Beatles" is divided at "by".
 */
const lyricsAsks = [
  /^(?:(?:what are|find|show me|get|give me)\s+)?(?:the\s+)?lyrics\s+(?:of|for|to)\s+(.{2,80}?)(?:\s+by\s+(.{2,60}))?$/i,
  /^(?:(?:zeig mir|finde?|such)\s+)?(?:den\s+)?(?:lied|song)text(?:e)?\s+(?:von|zu)\s+(.{2,80}?)(?:\s+von\s+(.{2,60}))?$/i,
  /^(?:la\s+)?letra\s+de\s+(.{2,80}?)(?:\s+de\s+(.{2,60}))?$/i,
]

/**
 * Words such as "up" and "live" are common, so they never decide alone. Either an address stands
 * in the message, or isCheck, the length and siteNamed must agree as well: "Bring the book back
 * up" stops at isCheck.
 */
const asksWhetherUp =
  /(?<!\w)(?:up|down|online|offline|reachable|responding|live|status|health|erreichbar|caída|caído|en línea|en ligne)(?!\w)|(?<!\w)(?:ping|probe|check whether)(?!\w)/i
/** "Is example.com down?" For anything longer, the site only stands beside what is asked. */
const isCheck = /^[\s¿]*(?:is|ist|sind|está|est-ce que|check|test|prüfe?|ping)(?!\p{L})/iu
const longestCheck = 70
const wantsData = anyOf('json, endpoint, api', 'i')
const fetches = anyOf('fetch, get, call, hit, request, return, returns, ruf, rufe, hol, hole, llama, appelle', 'i')

const longest = 160
const mostAddresses = 5

/** What a message asks of one service, whichever that is. Nothing where the web is to be searched, or nobody asked. */
export function serviceAsks(text: string): LiveAsk[] {
  const live = liveAsks(text)
  if (live.length > 0) return live
  // A question about something nearby is searched for in its full wording, and lookUpAsks is then
  // not asked.
  return asksNearby(text) ? [{ type: 'web_search', q: oneLine(text), city: '' }] : lookUpAsks(text)
}

/** Pictures, videos, films, songs, the encyclopedia and addresses: what a message asks for by name, in an order of its own. */
export function lookUpAsks(text: string): LiveAsk[] {
  // The patterns are written with a straight apostrophe, as in "s'il te plaît", while phones often
  // type the curved one.
  const message = oneLine(textOf(text)).replaceAll('’', "'")
  if (!message || message.length > longest) return []
  const urls = extractUrls(message)
  if (urls.length > 0) return addressAsks(message, urls)
  const site = message.length <= longestCheck && isCheck.test(message) && asksWhetherUp.test(message)
  const url = site && siteNamed(message)
  if (url) return [{ type: 'http_check', url }]
  // Most patterns end in "$", and a closing question mark would either stop them or end up in the
  // title.
  const words = message.replace(/[\s?.!？。！]+$/, '')
  // Gives the groups of the first pattern that fits, trimmed and without quotation marks. A group
  // that took no part becomes an empty string; when no pattern fits the result is undefined, which
  // is why the callers add "?? []".
  const first = (patterns: readonly RegExp[]) =>
    patterns
      .map((pattern) => pattern.exec(words))
      .find((found) => found)
      ?.slice(1)
      .map((part) => unquoted(part ?? ''))
  const [picture] = first(pictureAsks) ?? []
  // A picture of their own does not end the search for a meaning, it only rules out this one, and
  // the later patterns still get their turn.
  if (picture && !own.test(picture)) return [{ type: 'image_search', q: picture }]
  const [video] = first(videoAsks) ?? []
  if (video && !own.test(video)) return [{ type: 'youtube', q: video }]
  if (jokeAsk.test(words)) return [{ type: 'joke' }]
  if (factAsk.test(words)) return [{ type: 'fact' }]
  // This pattern may match anywhere in the text, so the limit of 60 characters keeps out longer
  // messages that mention live scores in passing.
  if (scoresAsk.test(words) && words.length <= 60) return [{ type: 'sports', q: words }]
  const [article] = first(wikipediaAsks) ?? []
  if (article) return [{ type: 'wiki', q: article }]
  const [title, artist = ''] = first(lyricsAsks) ?? []
  if (title && !own.test(title)) return [{ type: 'lyrics', title, artist }]
  const [film] = first(filmAsks) ?? []
  return film ? [{ type: 'movie', q: film }] : []
}

/**
 * Takes off one outer pair, and only if both ends have a mark. The two need not be of one kind, as
 * in „Das Boot“.
 */
const unquoted = (name: string) => name.trim().replace(/^["'“„«](.*)["'”“»]$/, '$1')

function addressAsks(message: string, urls: readonly string[]): LiveAsk[] {
  const said = urls.reduce((rest, url) => rest.replaceAll(url, ' '), message)
  // Data is told by a host that begins with "api.", a path with a part named "api", or one that
  // ends in ".json"; "/apis" is none of these. The constructor throws on an address it cannot
  // parse, so this may only be called after the canParse check below.
  const isData = (url: string) => {
    const { hostname, pathname } = new URL(url)
    return hostname.startsWith('api.') || /\/api(?:\/|$)|\.json$/i.test(pathname)
  }
  return urls.slice(0, mostAddresses).flatMap((url): LiveAsk[] => {
    if (!URL.canParse(url)) return []
    if (fetches.test(said) && (wantsData.test(said) || isData(url))) return [{ type: 'fetch_json', url }]
    if (downloads.test(said) && mediaSites.test(new URL(url).hostname)) return [{ type: 'download', url }]
    return asksWhetherUp.test(said) ? [{ type: 'http_check', url }] : []
  })
}
