import { randomBytes } from 'node:crypto'

/** Name and password travel as subprotocols, so both must be HTTP tokens: no blank, no bracket, no colon. */
export interface AgentUser {
  name: string
  password: string
  roles: string[]
  /** Beside those of the roles. "*" stands for everything. */
  permissions: string[]
  /** By server id. Whoever has some has no other right on any server. */
  serverPermissions: Record<string, string[]>
}

interface Role {
  name: string
  permissions: string[]
  /** The servers for which the role counts; none means all. */
  servers: string[]
}

export interface Rights {
  permissions: string[]
  server_permissions: Record<string, string[]>
}

/** Who may sign in to an agent, and what they may do there. */
export class Users {
  readonly all: AgentUser[] = []
  roles: Role[] = [
    { name: 'root', permissions: ['*'], servers: [] },
    { name: 'default', permissions: ['user.whoami', 'agent.request_health'], servers: [] },
  ]

  constructor(first: Partial<AgentUser> = {}) {
    const limited = first.permissions || first.serverPermissions || first.roles
    this.add({ name: 'root', password: 'simulated-secret', roles: limited ? [] : ['root'], ...first })
  }

  get first() {
    return this.all[0]!
  }

  add(user: Partial<AgentUser> & { name: string }): AgentUser {
    const added = { password: newPassword(), roles: [], permissions: [], serverPermissions: {}, ...user }
    this.all.push(added)
    return added
  }

  find(name: string) {
    return this.all.find(user => user.name === name)
  }

  remove(name: string) {
    const place = this.all.findIndex(user => user.name === name)
    if (place >= 0) this.all.splice(place, 1)
  }

  signIn(name: string, password: string) {
    const user = this.find(name)
    return user?.password === password ? user : undefined
  }

  rightsOf(user: AgentUser): Rights {
    const rights: Rights = {
      permissions: [...user.permissions],
      server_permissions: structuredClone(user.serverPermissions),
    }
    for (const role of this.roles.filter(role => user.roles.includes(role.name))) {
      if (role.servers.length === 0) rights.permissions.push(...role.permissions)
      for (const server of role.servers)
        rights.server_permissions[server] = [
          ...(rights.server_permissions[server] ?? []),
          ...role.permissions,
        ]
    }
    return rights
  }
}

export function newPassword() {
  return randomBytes(12).toString('hex')
}
