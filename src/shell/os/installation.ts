import { basename, dirname } from 'node:path'

/** Beside the versions, only what chooses among them stays in the installation's own folder. */
export const VERSIONS = 'versions'

/** The installation's folder, for a program that runs from it or from one of the versions in it. */
export function installationOf(resources: string): string {
  const parent = dirname(resources)
  return basename(parent) === VERSIONS ? dirname(parent) : resources
}
