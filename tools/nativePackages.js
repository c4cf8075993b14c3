import { cpSync, existsSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

/** Native code can't be bundled. */
const NATIVE_PACKAGES = ['better-sqlite3', 'sodium-native', '@napi-rs/keyring']
/** Bundled but for their native code. */
const BUNDLED = ['better-sqlite3', 'sodium-native']
export const EXTERNAL_PACKAGES = NATIVE_PACKAGES.filter((name) => !BUNDLED.includes(name))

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
 * What is bundled of these packages, by the module that searches for their native code. That code stays in its folder.
 */
const FINDERS = {
  bindings: "module.exports = (file) => require('better-sqlite3/build/Release/' + file)",
  'require-addon': `module.exports = () => {
    const load = (libc) => require('sodium-native/prebuilds/' + process.platform + '-' + process.arch + libc + '/sodium-native.node')
    try { return load('') } catch { return load('-musl') }
  }`,
}

/**
 * The browser starts only once the database program has locked the user's data, so the many small files around native code
 * are bundled.
 */
export const bundleNative = () => ({
  name: 'bundle-native',
  enforce: 'pre',
  resolveId: (id) => (id in FINDERS ? `\0${id}` : null),
  load: (id) => FINDERS[id.slice(1)] ?? null,
})
