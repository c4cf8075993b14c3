import { execFile } from 'node:child_process'
import { homedir } from 'node:os'
import { promisify } from 'node:util'

/** The operating system, as far as a test plays it. */
export interface System {
  platform: NodeJS.Platform
  home: string
  /** Runs a program and gives what it prints. Its arguments pass through no command shell. */
  run: (program: string, ...args: string[]) => Promise<string>
}

const exec = promisify(execFile)

export const thisSystem: System = {
  platform: process.platform,
  home: homedir(),
  run: async (program, ...args) => (await exec(program, args, { windowsHide: true })).stdout,
}
