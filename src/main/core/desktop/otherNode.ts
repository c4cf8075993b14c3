import { kivoConfig } from '#main/core/kivoConfig.ts'

const builtFor = import.meta.env.BUILD_KIVO_NODE ?? process.versions.node
const major = (version: string) => version.split('.', 1)[0]

/** Native code runs only with the version of Node that it was built with. Null when that is the one here. */
export function otherNodeText(): string | null {
  const { node } = process.versions
  if (major(node) === major(builtFor)) return null
  return `This ${kivoConfig.appName} needs Node ${major(builtFor)}, and this computer starts it with Node ${node}.`
}
