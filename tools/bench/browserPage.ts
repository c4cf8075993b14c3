/** The features of the browser that Kivo is compared with are as its maker set them: of two equal flags the last counts. */
export const ORDINARY_BROWSER = {
  platform: process.platform,
  headless: true,
  reachableHosts: [],
  extraFlags: ['--disable-features=', '--enable-features='],
}

/** Of the page: both clocks count from 1970. */
export const PAINTED = `new Promise((done) => {
  const tell = (list) => done(performance.timeOrigin + list.getEntries()[0].startTime)
  new PerformanceObserver(tell).observe({ type: 'paint', buffered: true })
})`
