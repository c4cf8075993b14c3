// Lets Node code import a script for pages as bundled text: `import { source } from './inPage/guard.ts?script'`.
import { build } from 'vite'

const MARK = '?script'

export function pageScripts() {
  return {
    name: 'page-scripts',
    enforce: 'pre',
    async resolveId(id, importer) {
      if (!id.endsWith(MARK)) return null
      const found = await this.resolve(id.slice(0, -MARK.length), importer)
      return found && found.id + MARK
    },
    async load(id) {
      return id.endsWith(MARK)
        ? `export const source = ${JSON.stringify(await bundled(id.slice(0, -MARK.length)))}`
        : null
    },
  }
}

async function bundled(entry) {
  const [{ output }] = await build({
    configFile: false,
    logLevel: 'warn',
    // A plain script has none, and libraries that look at it cope with that.
    define: { 'import.meta': '{}' },
    build: {
      write: false,
      lib: { entry, formats: ['iife'], name: 'script' },
      // On a busy computer a plugin takes its time, and that is no fault.
      rolldownOptions: { checks: { pluginTimings: false } },
    },
  })
  return output[0].code
}
