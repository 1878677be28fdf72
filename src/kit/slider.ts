/** Puts the thumb there and fills the track up to it. Without a value, it stays where the user has moved it. */
export function setSlider(slider: HTMLInputElement, value: number | string = slider.value): void {
  slider.value = String(value)
  const least = Number(slider.min || 0)
  const most = Number(slider.max || 100)
  slider.style.setProperty('--p', `${(100 * (Number(slider.value) - least)) / (most - least || 1)}%`)
}
