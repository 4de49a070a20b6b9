import {
  baseName,
  folderOf,
  isSameName,
  isWithin,
  pathIn,
  type ListedEntry,
  type Separator,
} from '@/core/servers/serverFiles'
import type { TreeItem } from '@/frame/widgets/treeRows'

/** A file or folder of a server; folders have `children`. Every change makes a new tree. */
export interface FileTreeNode extends TreeItem<FileTreeNode> {
  children?: readonly FileTreeNode[]
}

export type FileTree = readonly FileTreeNode[]

const { compare } = new Intl.Collator()

/** Folders first, by name; rotated logs are named after their time, the newest first. */
function inOrder(nodes: FileTreeNode[], folderName: string) {
  const direction = folderName === 'log_storage' ? -1 : 1
  return nodes.sort((one, other) => {
    if (!one.children !== !other.children) return one.children ? -1 : 1
    return compare(one.name, other.name) * (one.children ? direction : 1)
  })
}

export const treeOf = (entries: ListedEntry[], folderName = ''): FileTree =>
  inOrder(
    entries.map(({ name, path, isFolder, entries }) => ({
      name,
      path,
      ...(isFolder && { children: treeOf(entries, name) }),
    })),
    folderName,
  )

export function findNode(tree: FileTree, path: string, separator: Separator): FileTreeNode | undefined {
  const node = tree.find(node => isWithin(path, node.path, separator))
  return !node || isSameName(node.path, path, separator)
    ? node
    : findNode(node.children ?? [], path, separator)
}

/** The paths of the folders that are being read. */
export const loadingIn = (tree: FileTree): string[] =>
  tree.flatMap(({ path, state, children = [] }) => (state === 'loading' ? [path] : loadingIn(children)))

/** Changes one folder; an empty path is the server's own. Without that folder the tree stays as it is. */
function changeFolder(
  tree: FileTree,
  path: string,
  separator: Separator,
  change: (folder: Pick<FileTreeNode, 'children' | 'state'>) => Pick<FileTreeNode, 'children' | 'state'>,
): FileTree {
  if (!path) return change({ children: tree }).children ?? []
  return tree.map(node => {
    if (!node.children) return node
    if (isSameName(node.path, path, separator)) return { ...node, ...change(node) }
    if (!isWithin(path, node.path, separator)) return node
    return { ...node, children: changeFolder(node.children, path, separator, change) }
  })
}

/** Puts in what a folder holds, or why that isn't known. */
export const withFolder = (
  tree: FileTree,
  path: string,
  separator: Separator,
  found: { entries: ListedEntry[] } | { state: 'loading' | 'failed' },
): FileTree =>
  changeFolder(tree, path, separator, () =>
    'entries' in found
      ? { children: treeOf(found.entries, baseName(path, separator)), state: undefined }
      : { children: [], state: found.state },
  )

/** Adds a node to a folder, in place of one that had its path. */
export const withNode = (
  tree: FileTree,
  folder: string,
  separator: Separator,
  node: FileTreeNode,
): FileTree =>
  changeFolder(tree, folder, separator, ({ children = [], state }) => ({
    children: inOrder(
      [...children.filter(({ path }) => !isSameName(path, node.path, separator)), node],
      baseName(folder, separator),
    ),
    state,
  }))

/** Adds a file that may be new, with the folders that it has needed. */
export function withFile(
  tree: FileTree,
  path: string,
  separator: Separator,
  content: Pick<FileTreeNode, 'children'> = {},
): FileTree {
  if (findNode(tree, path, separator)) return tree
  const folder = folderOf(path, separator)
  const holding = folder ? withFile(tree, folder, separator, { children: [] }) : tree
  return withNode(holding, folder, separator, { name: baseName(path, separator), path, ...content })
}

export function withoutNode(tree: FileTree, path: string, separator: Separator): FileTree {
  const folder = path.slice(0, Math.max(0, path.lastIndexOf(separator)))
  return changeFolder(tree, folder, separator, ({ children, state }) => ({
    children: children?.filter(node => !isSameName(node.path, path, separator)),
    state,
  }))
}

/** Gives a node, with all that it holds, another folder or name. */
export function withMovedNode(
  tree: FileTree,
  path: string,
  to: { folder: string; name: string },
  separator: Separator,
): FileTree {
  const node = findNode(tree, path, separator)
  if (!node) return tree
  const rename = (node: FileTreeNode, name: string, folder: string): FileTreeNode => {
    const path = pathIn(folder, name, separator)
    return { ...node, name, path, children: node.children?.map(child => rename(child, child.name, path)) }
  }
  const moved = rename(node, to.name, to.folder)
  return withNode(withoutNode(tree, path, separator), to.folder, separator, moved)
}
