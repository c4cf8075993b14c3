import { cpSync, existsSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/** Native code can't be bundled. */
export const NATIVE_PACKAGES = ['better-sqlite3', 'sodium-native', '@napi-rs/keyring']

/** Needed only to install or compile them. */
const INSTALLERS = ['prebuild-install']
const SOURCES = /better-sqlite3[/\\](deps|src|build[/\\]Release[/\\]obj.*)$/

/** Some packages bring their native code for every platform, each in a folder of its own. */
const isForOthers = (path) =>
  basename(dirname(path)) === 'prebuilds' && !basename(path).startsWith(`${process.platform}-${process.arch}`)

/** Copies them with their dependencies. Of optional ones, only those for this platform are installed. */
export function copyNativePackages(to) {
  const names = new Set(NATIVE_PACKAGES)
  for (const name of names) {
    const folder = join('node_modules', name)
    if (INSTALLERS.includes(name) || !existsSync(folder)) continue
    cpSync(folder, join(to, folder), {
      recursive: true,
      dereference: true,
      filter: (path) => !SOURCES.test(path) && !isForOthers(path),
    })
    const { dependencies, optionalDependencies } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
    for (const dependency of Object.keys({ ...dependencies, ...optionalDependencies })) names.add(dependency)
  }
}

/**
 * The browser starts only once the database program has locked the user's data, so the many small files around its native
 * code are bundled. This replaces the package that searches for that code.
 */
export const bundleSqlite = () => ({
  name: 'bundle-sqlite',
  enforce: 'pre',
  resolveId: (id) => (id === 'bindings' ? '\0bindings' : null),
  load: (id) =>
    id === '\0bindings' ? "module.exports = (file) => require('better-sqlite3/build/Release/' + file)" : null,
})
