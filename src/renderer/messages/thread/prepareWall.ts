// A conversation's pattern, and sizes of text that no screen before it has, are new to the browser. It would look for them
// while it lays out the first conversation that opens, and everything else would wait.
const SIZES = ['600 16px', '600 13px', '700 12px', '500 12px', '400 11px']

let isPrepared = false

export function prepareWall(): void {
  if (isPrepared) return
  isPrepared = true
  const wall = document.createElement('div')
  wall.className = 'kivo-chatwall--texts'
  wall.ariaHidden = 'true'
  wall.style.cssText = 'position: fixed; visibility: hidden'
  for (const size of SIZES) {
    const text = wall.appendChild(document.createElement('span'))
    text.style.font = `${size} var(--kivo-font-family)`
    text.textContent = '0'
  }
  document.body.append(wall)
}
