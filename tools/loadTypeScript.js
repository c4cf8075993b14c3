import { createRunnableDevEnvironment, resolveConfig } from 'vite'

// Vite's own `runnerImport` closes its runner after the import, and every later `import()` in the module then fails.
const config = await resolveConfig({ configFile: false, envDir: false, ssr: { external: true } }, 'serve')
const environment = createRunnableDevEnvironment('ssr', config, { hot: false, runnerOptions: { hmr: false } })
await environment.init()

/** Imports a TypeScript module of this project, which Node 20 can't do by itself. */
export const load = (path) => environment.runner.import(path)
