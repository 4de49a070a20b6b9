/** The build of sql.js that carries its WebAssembly inside, so that nothing lies beside the host's files. */
declare module 'sql.js/dist/sql-wasm-inline.js' {
  export { default } from 'sql.js'
}
