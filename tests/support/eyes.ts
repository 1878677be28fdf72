/*
 * Starts one browser with one page and looks at each picture inside that page, where a canvas
 * gives out its pixels. The result goes back as JSON text. Whoever opens the eyes has to close
 * them, which ends the browser.
 */
import { chromium } from 'playwright-core'
import { fewerFeatures } from '../../server/live-view/features'

/** A model that really looks: it finds what is red in a picture, and says so in the form that it is asked for. */
export interface Eyes {
  see(image: string): Promise<string>
  close(): Promise<void>
}

export async function openEyes(executablePath: string): Promise<Eyes> {
  const browser = await chromium.launch({ executablePath, args: [fewerFeatures] })
  const page = await browser.newPage()
  return {
    see: async (image) => JSON.stringify(await page.evaluate(middleOfRed, image)),
    close: () => browser.close(),
  }
}

/**
 * Playwright sends this function to the page as text, so it can use nothing from outside its own
 * body.
 */
async function middleOfRed(url: string): Promise<{ found: boolean; x?: number; y?: number }> {
  const picture = Object.assign(new Image(), { src: url })
  await picture.decode()
  const { width, height } = picture
  const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
  pen.drawImage(picture, 0, 0)
  const { data } = pen.getImageData(0, 0, width, height)
  let [count, x, y] = [0, 0, 0]
  for (let at = 0; at < data.length; at += 4) {
    if (data[at]! < 180 || data[at + 1]! > 90 || data[at + 2]! > 90) continue
    count += 1
    // Four bytes make a pixel, row after row: at width 10, byte 92 is pixel 23, so x is 3 and y is
    // 2.
    x += (at / 4) % width
    y += Math.floor(at / 4 / width)
  }
  if (count === 0) return { found: false }
  // Thousandths of the picture's size: a mean x of 420 in a width of 600 gives 700.
  return { found: true, x: Math.round((x / count / width) * 1000), y: Math.round((y / count / height) * 1000) }
}
