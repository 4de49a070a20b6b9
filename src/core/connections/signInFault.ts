/** User name and password travel as subprotocols: HTTP tokens, each of which may stand there once. */
const TOKEN = /^[\w!#$%&'*+.^`|~-]+$/

type SignInFault = 'username' | 'password' | 'password_is_username'

/** What keeps these two from being sent to an agent, if anything does. */
export function signInFault(username: string, password: string): SignInFault | undefined {
  if (!TOKEN.test(username)) return 'username'
  if (!TOKEN.test(password)) return 'password'
  return username === password ? 'password_is_username' : undefined
}

export const canSignInWith = (username: string, password: string) => !signInFault(username, password)
