// The bridge holds up the first paint, and most of it is tables of channels. With this, a feature's file of them runs only
// when a page first uses one of its areas.
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

export const lateChannels = {
  name: 'late-channels',
  enforce: 'pre',
  transform(code, id) {
    if (!id.endsWith('/ipcChannels/index.ts')) return null
    let late = code
      .replace("import { lines as lineMethods } from './lines.ts'", '')
      .replace('...lineMethods,', '...lines().lines,')
    for (const [line, feature, file] of code.matchAll(/^import \* as (\w+) from '(.+)'$/gm)) {
      const areas = readFileSync(join(dirname(id), file), 'utf8').matchAll(/^export const (\w+)/gm)
      const getters = Array.from(areas, ([, area]) => `get ${area}() { return ${feature}().${area} },`)
      late = late
        .replaceAll(`...${feature}.`, `...${feature}().`)
        .replace(line, `const ${feature} = () => require('${file}')`)
        .replace(`...${feature},`, getters.join(' '))
    }
    return late
  },
  // The browser skips over a function until it runs, but reads an arrow function inside another one in full.
  renderChunk: (code) => code.replaceAll('__esmMin(() => {', '__esmMin(function () {'),
}
