import { film, hex } from './film.mjs'
const ev=(g,K,e,p)=>(c)=>c*(.02+.9*g*.185/Math.PI+.92*K*(e+(1-e)*c**p))
for (const h of ['#ffffff','#f6f4ee', '#efe6d6', '#d8b4c8', '#bcbcbc','#e0d0b0', '#a8c8e8', '#f2c14e', '#ff9800', '#808080', '#c0392b', '#1f4e8c', '#2e7d32', '#8b5a2b'])
  console.log(h, [1,3,5].map((i)=>parseInt(h.slice(i,i+2),16)).join('/').padEnd(12), 'base', film(hex(h).map((c) => c * .57)).join('/').padEnd(12), ...[[8,.7,.3,2],[8,.7,.2,2],[7.5,.75,.25,3],[7,.75,.3,2]].map((a)=> a.join()+' '+film(hex(h).map(ev(...a)),1.05).join('/').padEnd(12)))
