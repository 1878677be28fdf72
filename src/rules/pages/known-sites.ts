/*
 * Turns the name that somebody gives a site into its home address, and tells whether a host
 * belongs to a name from the same table. The table becomes one map from each name to a URL when
 * the module loads: homeOf looks names up in it, while isWellKnown compares hosts by the part that
 * nameOfSite picks out. Names must reach homeOf spelled as in the table, since it changes neither
 * case, accents nor articles.
 */
import { listed } from '#rules/phrases'
import { once } from '#rules/worked-out-once'

/** What people call the sites that they open by name, without articles and accents, each with its home address. */
const homes = `
  google maps|gmaps|maps: maps.google.com, google translate|google ubersetzer: translate.google.com, google docs: docs.google.com,
  google drive: drive.google.com, google calendar|google kalender: calendar.google.com, gmail|google mail: mail.google.com,
  google news: news.google.com, google: www.google.com, youtube|you tube: www.youtube.com, facebook: www.facebook.com,
  instagram|insta: www.instagram.com, whatsapp|whatsapp web: web.whatsapp.com, twitter: x.com, wikipedia: www.wikipedia.org,
  reddit: www.reddit.com, netflix: www.netflix.com, amazon: www.amazon.com, github: github.com, gitlab: gitlab.com,
  stackoverflow|stack overflow: stackoverflow.com, tiktok: www.tiktok.com, telegram: web.telegram.org, outlook: outlook.live.com,
  bing: www.bing.com, duckduckgo|duck duck go: duckduckgo.com, yahoo: www.yahoo.com, linkedin: www.linkedin.com,
  pinterest: www.pinterest.com, twitch: www.twitch.tv, spotify: open.spotify.com, ebay: www.ebay.com, etsy: www.etsy.com,
  paypal: www.paypal.com, airbnb: www.airbnb.com, booking: www.booking.com, tripadvisor: www.tripadvisor.com, imdb: www.imdb.com,
  hacker news|hackernews: news.ycombinator.com, openstreetmap|open street map: www.openstreetmap.org, arxiv: arxiv.org,
  bbc: www.bbc.com, bbc news: www.bbc.com/news, cnn: www.cnn.com, guardian: www.theguardian.com, reuters: www.reuters.com,
  new york times|nytimes: www.nytimes.com, washington post: www.washingtonpost.com, tagesschau: www.tagesschau.de,
  spiegel|spiegel online: www.spiegel.de, zdf: www.zdf.de, zdf mediathek: www.zdf.de, ard: www.ard.de,
  ard mediathek: www.ardmediathek.de, suddeutsche|suddeutsche zeitung: www.sueddeutsche.de, faz: www.faz.net,
  heise: www.heise.de, kicker: www.kicker.de, chefkoch: www.chefkoch.de, deutsche bahn|bahn: www.bahn.de, orf: orf.at, srf: www.srf.ch,
  pais: elpais.com, mundo: www.elmundo.es, vanguardia: www.lavanguardia.com, rtve: www.rtve.es, renfe: www.renfe.com,
  mercado libre|mercadolibre: www.mercadolibre.com, monde: www.lemonde.fr, figaro: www.lefigaro.fr, sncf: www.sncf-connect.com,
  leboncoin: www.leboncoin.fr, repubblica: www.repubblica.it, corriere|corriere della sera: www.corriere.it,
  globo: www.globo.com, 百度: www.baidu.com, 微博: weibo.com, 知乎: www.zhihu.com, 淘宝: www.taobao.com, 京东: www.jd.com,
  哔哩哔哩|b站|bilibili: www.bilibili.com, 维基百科|維基百科|ウィキペディア|위키백과|википедия|википедию: www.wikipedia.org,
  谷歌|グーグル|구글: www.google.com, 油管|ユーチューブ|유튜브|ютуб: www.youtube.com, 네이버: www.naver.com, яндекс: ya.ru`

/** Slips of the finger in the names that are typed most. */
const slips = listed(
  'gogle google, googel google, gooogle google, youtub youtube, yuotube youtube, utube youtube, yutube youtube, yotube youtube, gmal gmail, gamil gmail, gmial gmail, facebok facebook, wikipeda wikipedia, wikpedia wikipedia, facbook facebook, amazn amazon',
).map((pair) => pair.split(' ') as [string, string])

const addresses = new Map(
  listed(homes).flatMap((row) => {
    const [names = '', host = ''] = row.split(': ')
    return names.split('|').map((name): [string, string] => [name, `https://${host}${host.includes('/') ? '' : '/'}`])
  }),
)

/** "amazon" for "www.amazon.co.uk", "zorg" for "zorg.com.au" */
export const nameOfSite = (host: string): string =>
  host
    .toLowerCase()
    .split('.')
    .slice(0, -1)
    .findLast((part, place) => part.length > 2 && !(place > 0 && /^(?:com|net|org|edu|gov)$/.test(part))) ?? host

/** Where a company itself is seldom found, and others like to go by its name. */
export const isOddEnding = (host: string): boolean =>
  /\.(?:support|help|online|services?|center|care|live|site|website|digital|click|link|top|xyz|icu|vip|cc)$/i.test(host)

const namesKnown = once(() => new Set(Array.from(addresses.values(), (url) => nameOfSite(new URL(url).hostname))))

/** Whatever it ends in: who asks for it tells nobody anything by that. */
export const isWellKnown = (host: string): boolean => namesKnown().has(nameOfSite(host))

/** The home address of a site that goes by exactly this name. */
export function homeOf(name: string): string {
  // The exact name comes first, so mending slips can't change one that is listed.
  const known = addresses.get(name)
  if (known) return known
  // Mended word by word, so a slip inside a longer name is found too: “gogle maps” becomes “google
  // maps”. A word has to equal a slip completely, and all others pass unchanged.
  const right = name.split(' ').map((word) => slips.find(([slip]) => slip === word)?.[1] ?? word)
  // A name that is still unknown gives an empty string, which callers must check for before they
  // use it as a URL.
  return addresses.get(right.join(' ')) ?? ''
}
