/** Part of the page that was stopped comes once its address is set anew, be it in the markup or in a style. */
export function whatShows(url: string): (() => void)[] {
  const isIt = (one: string) => URL.canParse(one, document.baseURI) && new URL(one, document.baseURI).href === url
  const sources = [...document.querySelectorAll<HTMLImageElement | HTMLMediaElement | HTMLIFrameElement>(shownBySource)]
  const objects = [...document.querySelectorAll('object')]
  const styled = [...document.querySelectorAll<HTMLElement>('[style*="url("]')]
  return [
    ...sources
      .filter((one) => isIt(('currentSrc' in one && one.currentSrc) || one.src))
      .map((one) => () => Object.assign(one, { src: one.src })),
    ...objects.filter(({ data }) => isIt(data)).map((one) => () => Object.assign(one, { data: one.data })),
    ...styled
      .filter(({ style }) => [...style.backgroundImage.matchAll(/url\("(.*?)"\)/g)].some(([, one]) => isIt(one!)))
      .map(({ style }) => () => {
        const { backgroundImage } = style
        style.backgroundImage = ''
        style.backgroundImage = backgroundImage
      }),
  ]
}
const shownBySource = 'img, audio, video, iframe'
