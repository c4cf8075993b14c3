// Our own lint rules, loaded by .oxlintrc.json.

import { existsSync } from 'node:fs'

/**
 * Lowest first: a folder imports only itself and the folders before it. `renderer/frame` stands outside the order, since
 * it mounts the features and they use its types; only `ui` and `data` may not know it.
 */
const FOLDER_ORDER = {
  main: `core ipc signIn keys lines system updates account legal practice contacts calls messages fax schedule
    formTemplates forms email automations newsletters porting receptionist payments teamChat textingRegistration today`,
  renderer: `ui data account porting fax lineDialogs calls lines messages contacts practice schedule formspec forms formTemplates
    email automations newsletters formBuilder receptionist payments teamChat textingRegistration onboarding numbers today`,
}

for (const [tree, order] of Object.entries(FOLDER_ORDER))
  for (const folder of order.split(/\s+/))
    if (!existsSync(new URL(`../src/${tree}/${folder}`, import.meta.url)))
      throw new Error(`FOLDER_ORDER names src/${tree}/${folder}, which isn’t there.`)

const folderOrder = {
  create(context) {
    const [, tree, folder] = /\/src\/(main|renderer)\/(\w+)\//.exec(context.filename.replaceAll('\\', '/')) ?? []
    if (!tree || folder === 'frame') return {}
    const order = FOLDER_ORDER[tree].split(/\s+/)
    const allowed = order.slice(0, order.indexOf(folder) + 1)
    if (order.indexOf(folder) > order.indexOf('data')) allowed.push('frame')
    const check = ({ source }) => {
      const target = new RegExp(`^#${tree}/([^/]+)`).exec(source?.value)?.[1]
      if (!target || allowed.includes(target)) return
      context.report({
        node: source,
        message: `${folder} may not import ${target}: see FOLDER_ORDER in tools/lintRules.js.`,
      })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

const OVERLAYS = {
  Modal: '#ui/dialogs/Dialog.tsx',
  Popconfirm: '#ui/dialogs/useConfirm.ts',
  modal: '#ui/dialogs/useConfirm.ts',
  message: '#ui/useToast.ts',
  notification: '#ui/useToast.ts or App.useApp().notification',
}

/** The framework's own dialogs and static toasts stay open through a lock, some of them above the lock screen. */
const lockableOverlays = {
  create(context) {
    const refuse = (node, name) =>
      Object.hasOwn(OVERLAYS, name) &&
      context.report({ node, message: `A lock would not close this: use ${OVERLAYS[name]}.` })
    const isUseApp = (node) => node?.callee?.property?.name === 'useApp'
    const checkHookMember = (node, name) => name !== 'notification' && refuse(node, name)
    return {
      ImportDeclaration({ source, specifiers }) {
        if (source.value === 'antd') for (const node of specifiers) refuse(node, node.imported?.name)
        const deep = /^antd\/(?:es|lib)\/(\w+)$/.exec(source.value)?.[1]
        if (deep) refuse(source, deep)
      },
      VariableDeclarator({ id, init }) {
        if (isUseApp(init)) for (const node of id.properties ?? []) checkHookMember(node, node.key?.name)
      },
      MemberExpression: ({ object, property }) => isUseApp(object) && checkHookMember(property, property.name),
    }
  },
}

/** Encoding leaves "..", which addresses the resource above. In a query, after "=", it does no harm. */
const idsInPaths = {
  create(context) {
    if (!/\/src\/main\/(?!core\/api\/paths)/.test(context.filename.replaceAll('\\', '/'))) return {}
    const isInQuery = ({ parent: call }) => {
      const { type, quasis, expressions } = call.parent
      return type === 'TemplateLiteral' && quasis[expressions.indexOf(call)].value.raw.endsWith('=')
    }
    return {
      Identifier(node) {
        if (node.name === 'encodeURIComponent' && !isInQuery(node))
          context.report({ node, message: 'An id in a path goes through idInPath of #main/core/api/paths.ts.' })
      },
    }
  },
}

export default {
  meta: { name: 'kivo' },
  rules: { 'folder-order': folderOrder, 'lockable-overlays': lockableOverlays, 'ids-in-paths': idsInPaths },
}
