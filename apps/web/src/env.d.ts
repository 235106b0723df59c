declare module '*?asc' {
  const module: WebAssembly.Module;
  export default module;
}
