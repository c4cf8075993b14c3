/**
 * Decides when data is removed: "practice" is the practice's data, "session" the sign-in and what was opened during it,
 * "device" this computer's own state.
 */
export type WipeClass = 'practice' | 'session' | 'device'

export type PurgeMode = 'signout' | 'switch' | 'revoke' | 'erase_all'

export interface RegisteredFile {
  wipe: WipeClass
  base: 'userData' | 'temp'
}

type Hook = () => void | Promise<void>

export function classesFor(mode: PurgeMode): WipeClass[] {
  return mode === 'erase_all' ? ['practice', 'session', 'device'] : ['practice', 'session']
}

export function createPurgeRegistry() {
  const tables = new Map<string, WipeClass>()
  const keptRows = new Map<string, string>()
  const metaPrefixes = new Map<string, WipeClass>()
  const files = new Map<string, RegisteredFile>()
  const hooks = new Map<string, Set<Hook>>()

  function refuseOtherClass(kind: string, name: string, before: WipeClass | undefined, now: WipeClass) {
    if (before && before !== now) throw new Error(`purge_registry_conflict:${kind}:${name}`)
  }

  /** `keepWhere` is an SQL condition on the rows that a purge leaves. */
  function registerTable(name: string, wipe: WipeClass, { keepWhere }: { keepWhere?: string } = {}): string {
    refuseOtherClass('table', name, tables.get(name), wipe)
    tables.set(name, wipe)
    if (keepWhere) keptRows.set(name, keepWhere)
    return name
  }

  /** Every CREATE TABLE statement passes through here, so that no table is forgotten. */
  function table(wipe: WipeClass, statement: string): string {
    const name = /CREATE TABLE IF NOT EXISTS (\w+)/.exec(statement)?.[1]
    if (!name) throw new Error('purge_registry_no_table_name')
    registerTable(name, wipe)
    return statement
  }

  function registerMetaKeys(prefix: string, wipe: WipeClass): string {
    if (!prefix) throw new Error('purge_registry_empty_meta_prefix')
    refuseOtherClass('meta', prefix, metaPrefixes.get(prefix), wipe)
    metaPrefixes.set(prefix, wipe)
    return prefix
  }

  function metaKeyClass(key: string): WipeClass {
    return [...metaPrefixes].find(([prefix]) => key.startsWith(prefix))?.[1] ?? 'device'
  }

  function registerFile(
    name: string,
    wipe: WipeClass,
    { base = 'userData' }: { base?: RegisteredFile['base'] } = {},
  ): string {
    refuseOtherClass('file', name, files.get(name)?.wipe, wipe)
    files.set(name, { wipe, base })
    return name
  }

  /** For services that keep in memory what they read from the file. */
  function onFilePurged(name: string, hook: Hook): () => void {
    if (!files.has(name)) throw new Error(`purge_registry_unknown_file:${name}`)
    const ofFile = hooks.get(name) ?? new Set()
    hooks.set(name, ofFile.add(hook))
    return () => void ofFile.delete(hook)
  }

  return {
    registerTable,
    table,
    tableClass: (name: string) => tables.get(name),
    registeredTables: (wipe: WipeClass) => [...tables.keys()].filter((name) => tables.get(name) === wipe),
    keptRowsOf: (name: string) => keptRows.get(name),
    registerMetaKeys,
    metaKeyClass,
    metaPrefixesOf: (classes: WipeClass[]) =>
      [...metaPrefixes].filter(([, wipe]) => classes.includes(wipe)).map(([prefix]) => prefix),
    registerFile,
    filesOf: (classes: WipeClass[]) =>
      [...files].flatMap(([name, file]) =>
        classes.includes(file.wipe) ? [{ name, ...file, hooks: [...(hooks.get(name) ?? [])] }] : [],
      ),
    onFilePurged,
  }
}
